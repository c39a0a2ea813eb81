export const unticked = 0
export const partlyTicked = 1
export const ticked = 2
export type CheckedStatus = typeof unticked | typeof partlyTicked | typeof ticked

export type TreeKey = string | number

/** What is chosen in a tree: a key, or with tick boxes a list of them. */
export type TreeValue = TreeKey | readonly TreeKey[] | null | undefined

export const keysOf = (value: TreeValue): TreeKey[] =>
  value === undefined || value === null || value === '' ? [] : ([value].flat() as TreeKey[])

type FieldOf<Source extends object> = keyof Source & string

/** What the tree view makes of a record, and hands to its callers to read. */
export interface TreeItem<Source extends object = object> {
  /** The record's value; with groups, preceded by the key of the group's root. */
  key: TreeKey
  originalKey: TreeKey
  groupRootKey: TreeKey | null
  /** Nearest first. */
  parentKeys: TreeKey[]
  label: string
  append: string | null
  sort: number
  /** Roots have 0. */
  level: number
  isLeaf: boolean
  showArrow: boolean
  expand: boolean
  disabled: boolean
  loaded: boolean
  loading: boolean
  checkedStatus: CheckedStatus
  children: TreeItem<Source>[]
  originItem: Source
}

export interface TreeLine<Source extends object> {
  item: TreeItem<Source>
  /** How far it is indented. */
  level: number
}

type Role = 'value' | 'label' | 'children' | 'disabled' | 'append' | 'leaf' | 'sort'

/** Where a tree finds what it shows. Without names, in the fields of the organisation. */
export interface TreeFields<Source extends object> {
  valueField?: FieldOf<Source>
  labelField?: FieldOf<Source>
  childrenField?: FieldOf<Source>
}

export interface TreeOptions<Source extends object> extends TreeFields<Source> {
  /** Field names in one object; they go before the single ones. */
  field?: Partial<Record<Role | 'key', FieldOf<Source>>>
  disabledField?: FieldOf<Source>
  appendField?: FieldOf<Source>
  leafField?: FieldOf<Source>
  sortField?: FieldOf<Source>
  isLeafFn?: (record: Source) => boolean
  /** Decides whether a tapped item may be chosen, and tells the user why not. The tap then opens or closes it. */
  changeCallback?: (item: TreeItem<Source>) => boolean
  /** Several choices instead of one. */
  showCheckbox?: boolean
  /** Ticks don't pass between parents and children. */
  checkStrictly?: boolean
  /** Ticks set by key reach disabled items. */
  checkedDisabled?: boolean
  /** Ticked disabled items count in the answers. */
  includeDisabled?: boolean
  /** Of a single choice: departments can't be chosen, only what has nothing below it. */
  onlyRadioLeaf?: boolean
  /** Opens the way to what is chosen. */
  expandChecked?: boolean
  defaultExpandAll?: boolean
  loadMode?: boolean
  /** Yields what is below the item; undefined after a failure. */
  loadApi?: (item: TreeItem<Source>) => Promise<Source[] | null | undefined>
  /** Loads even when there are children already. */
  alwaysFirstLoad?: boolean
  /** Each root is a group of its own: whoever stands in two groups is ticked in each by itself. */
  isGroupMode?: boolean
}

type Fields = Record<string, unknown>

/** The rules of the tree view: what a tap or a given key does to the items. */
export class Tree<Source extends object> {
  /** Every item, directly followed by all that is below it. */
  datalist: TreeItem<Source>[] = []
  /** The choice as recorded; a later build applies it again. A single choice is a list of one. */
  checkedKeys: TreeKey[] = []
  /** What was opened; the same. */
  readonly expandedKeys = new Set<TreeKey>()
  private roots: TreeItem<Source>[] = []
  private readonly datamap = new Map<TreeKey, TreeItem<Source>>()
  private fieldMap = {} as Record<Role, string>

  constructor(private readonly options: Readonly<TreeOptions<Source>>) {}

  build(records: readonly Source[]) {
    const { field, ...names } = this.options
    this.fieldMap = {
      value: field?.key ?? field?.value ?? names.valueField ?? 'id',
      label: field?.label ?? names.labelField ?? 'name',
      children: field?.children ?? names.childrenField ?? 'sysDeptInfo',
      disabled: field?.disabled ?? names.disabledField ?? 'disabled',
      append: field?.append ?? names.appendField ?? 'append',
      leaf: field?.leaf ?? names.leafField ?? 'leaf',
      sort: field?.sort ?? names.sortField ?? 'sort',
    }
    this.datamap.clear()
    this.roots = this.createItems(records)
    this.settle()
  }

  private createItems(records: readonly Source[], parent?: TreeItem<Source>): TreeItem<Source>[] {
    return records
      .map(record => {
        const item = this.createNewItem(record, parent)
        this.datamap.set(item.key, item)
        item.children = this.createItems(this.childrenOf(record), item)
        return item
      })
      .sort((one, other) => one.sort - other.sort)
  }

  private childrenOf(record: Source) {
    return ((record as Fields)[this.fieldMap.children] as Source[] | null | undefined) ?? []
  }

  private createNewItem(record: Source, parent?: TreeItem<Source>): TreeItem<Source> {
    const { options, fieldMap } = this
    const fields = record as Fields
    const originalKey = fields[fieldMap.value] as TreeKey
    const key = options.isGroupMode && parent ? `${parent.groupRootKey}_${originalKey}` : originalKey
    const hasChildren = this.childrenOf(record).length > 0
    const canLoad = !!options.loadMode && !!options.loadApi
    const isLeaf =
      (options.isLeafFn ? options.isLeafFn(record) : !!fields[fieldMap.leaf]) || (!hasChildren && !canLoad)
    const disabled =
      !options.showCheckbox && options.onlyRadioLeaf
        ? !isLeaf || !!(parent?.originItem as Fields | undefined)?.disabled
        : !!fields[fieldMap.disabled] || !!parent?.disabled
    const showArrow = !isLeaf && (hasChildren || !disabled)
    return {
      key,
      originalKey,
      groupRootKey: options.isGroupMode ? (parent?.groupRootKey ?? key) : null,
      parentKeys: parent ? [parent.key, ...parent.parentKeys] : [],
      label: String(fields[fieldMap.label] ?? ''),
      append: (fields[fieldMap.append] as string | undefined) ?? null,
      sort: Number(fields[fieldMap.sort]) || 0,
      level: parent ? parent.level + 1 : 0,
      isLeaf,
      showArrow,
      expand: showArrow && hasChildren && (!!options.defaultExpandAll || this.expandedKeys.has(key)),
      disabled,
      loaded: false,
      loading: false,
      checkedStatus: unticked,
      children: [],
      // A copy: callers put it into their forms.
      originItem: { ...record },
    }
  }

  /** Gives new items their place, their ticks and the way to them. */
  private settle() {
    this.datalist = flatten(this.roots)
    this.checkByKey(this.checkedKeys, true)
    if (!this.options.defaultExpandAll)
      this.expandByKey([...this.expandedKeys, ...(this.options.expandChecked ? this.checkedKeys : [])], true)
  }

  /**
   * The lines to draw: items all of whose ancestors are open. A filter leaves the records it finds, each once
   * and at the top level, with what is below them.
   */
  shown(filter?: (record: Source) => boolean): TreeLine<Source>[] {
    const found = new Map<TreeKey, TreeItem<Source>>()
    const search = (items: TreeItem<Source>[]) => {
      for (const item of items)
        if (!filter?.(item.originItem)) search(item.children)
        else if (!found.has(item.key)) found.set(item.key, item)
    }
    if (filter) search(this.roots)
    return (filter ? [...found.values()] : this.roots).flatMap(root =>
      flatten([root], item => item.expand).map(item => ({ item, level: item.level - root.level })),
    )
  }

  private parentsOf(item: TreeItem<Source>) {
    return item.parentKeys.map(key => this.datamap.get(key)!)
  }

  private withKeys(keys: Iterable<TreeKey>) {
    const wanted = new Set(keys)
    return wanted.size ? this.datalist.filter(item => wanted.has(item.key)) : []
  }

  // Ticks

  setCheckedKeys(keys: TreeKey | readonly TreeKey[], flag = true) {
    const given = [keys].flat() as TreeKey[]
    if (!this.options.showCheckbox) {
      this.checkedKeys = flag ? given.slice(0, 1) : []
      this.checkByKey(given.slice(0, 1), flag)
    } else if (flag) {
      this.checkedKeys = [...new Set([...this.checkedKeys, ...given])]
      this.checkByKey(this.checkedKeys, true)
    } else {
      this.checkedKeys = this.checkedKeys.filter(key => !given.includes(key))
      this.checkByKey(given, false)
    }
    if (flag && this.options.expandChecked) this.expandByKey(given, true)
  }

  /** Leaves exactly these ticked. What is open stays so. */
  replaceCheckedKeys(keys: readonly TreeKey[]) {
    for (const item of this.datalist) item.checkedStatus = unticked
    this.checkedKeys = [...keys]
    this.checkByKey(keys, true)
  }

  private checkByKey(keys: readonly TreeKey[], flag: boolean) {
    const items = this.withKeys(keys).filter(item => !item.disabled || this.options.checkedDisabled)
    if (this.options.showCheckbox) this.tick(items, flag ? ticked : unticked, true)
    else if (items.length && (items[0].isLeaf || !this.options.onlyRadioLeaf)) this.choose(items[0], flag)
  }

  private tick(items: TreeItem<Source>[], status: CheckedStatus, byKey = false) {
    for (const item of items) {
      item.checkedStatus = status
      if (this.options.checkStrictly) continue
      for (const child of flatten(item.children))
        if (!child.disabled || (byKey && this.options.checkedDisabled)) child.checkedStatus = status
    }
    if (!this.options.checkStrictly) this.updateParents(items)
  }

  private choose(item: TreeItem<Source>, flag: boolean) {
    for (const other of this.datalist) other.checkedStatus = unticked
    if (!flag) return
    item.checkedStatus = ticked
    this.updateParents([item])
  }

  /** Each parent once, the lowest first: a department may have hundreds of ticked people. */
  private updateParents(items: TreeItem<Source>[]) {
    const parents = [...new Set(items.flatMap(item => this.parentsOf(item)))]
    for (const parent of parents.sort((one, other) => other.level - one.level))
      if (!parent.disabled || this.options.checkedDisabled)
        parent.checkedStatus = this.getParentCheckedStatus(parent)
  }

  private getParentCheckedStatus({ children }: TreeItem<Source>) {
    if (!this.options.showCheckbox) return partlyTicked
    const [first, ...others] = children
    return others.every(child => child.checkedStatus === first.checkedStatus)
      ? first.checkedStatus
      : partlyTicked
  }

  /** A tap on a tick box, a radio mark or a label. Yields whether it changed the choice. */
  handleCheckChange(item: TreeItem<Source>) {
    if (item.disabled) return false
    const flag = item.checkedStatus !== ticked
    if (!this.options.showCheckbox) {
      this.choose(item, flag)
      this.checkedKeys = flag ? [item.key] : []
      return true
    }
    const status = flag ? ticked : unticked
    this.tick([item], status)
    this.tickTwins(item, status)
    if (this.options.expandChecked && !this.options.checkStrictly)
      for (const one of [item, ...flatten(item.children)])
        one.expand = one.children.length > 0 && one.showArrow
    // What is ticked and not in the tree, such as someone who has left the company, stays ticked.
    const unknown = this.checkedKeys.filter(key => !this.datamap.has(key))
    this.checkedKeys = [...new Set([...unknown, ...this.nodes(ticked).map(({ key }) => key)])]
    return true
  }

  /** Who stands in two departments is ticked in both. */
  private tickTwins(item: TreeItem<Source>, status: CheckedStatus) {
    const touched = this.options.checkStrictly ? [item] : flatten([item])
    const keys = touched.filter(one => one.checkedStatus === status).map(({ key }) => key)
    const twins = this.withKeys(keys).filter(one => one.checkedStatus !== status && !one.disabled)
    if (twins.length) this.tick(twins, status)
  }

  nodes(status: CheckedStatus) {
    const { includeDisabled = true } = this.options
    return this.datalist.filter(item => item.checkedStatus === status && (includeDisabled || !item.disabled))
  }

  // Opening and closing

  private expandByKey(keys: Iterable<TreeKey>, flag: boolean) {
    for (const item of this.withKeys(keys))
      if (flag) for (const one of [item, ...this.parentsOf(item)]) one.expand = one.showArrow
      else this.close(item)
  }

  /** What is opened again later starts with everything below it closed. */
  private close(item: TreeItem<Source>) {
    for (const one of [item, ...flatten(item.children)]) {
      one.expand = false
      this.expandedKeys.delete(one.key)
    }
  }

  /** With groups, "all" can be limited to one of them. */
  setExpandedKeys(keys: readonly TreeKey[] | 'all', flag = true, group?: TreeKey) {
    if (keys === 'all') {
      for (const item of this.datalist)
        if (group === undefined || item.groupRootKey === group) item.expand = flag && item.showArrow
      return
    }
    if (flag) for (const key of keys) this.expandedKeys.add(key)
    this.expandByKey(keys, flag)
  }

  /** A tap on an arrow. Settles when what had to be loaded is there. */
  async handleExpandedChange(item: TreeItem<Source>) {
    if (item.loading) return false
    this.setExpandedKeys([item.key], !item.expand)
    if (item.expand && !item.disabled) await this.loadExpandNode(item)
    return true
  }

  private async loadExpandNode(item: TreeItem<Source>) {
    const { loadMode, loadApi, alwaysFirstLoad, showCheckbox, onlyRadioLeaf } = this.options
    if (!loadMode || !loadApi || item.loaded || (item.children.length && !alwaysFirstLoad)) return
    if (!showCheckbox && onlyRadioLeaf) return
    item.loading = true
    const records = await loadApi(item).catch(error => void console.error(error))
    item.loading = false
    // Closed again, so that the next tap asks once more.
    if (records === undefined) return this.setExpandedKeys([item.key], false)
    const known = new Set(flatten(item.children).map(({ originalKey }) => originalKey))
    const news = (records ?? []).filter(
      record => !known.has((record as Fields)[this.fieldMap.value] as TreeKey),
    )
    item.children = [...item.children, ...this.createItems(news, item)].sort(
      (one, other) => one.sort - other.sort,
    )
    item.loaded = true
    item.isLeaf = !item.children.length
    item.showArrow = item.expand = !item.isLeaf
    this.settle()
  }
}

function flatten<Source extends object>(
  items: TreeItem<Source>[],
  goesInto: (item: TreeItem<Source>) => boolean = () => true,
  list: TreeItem<Source>[] = [],
) {
  for (const item of items) {
    list.push(item)
    if (item.children.length && goesInto(item)) flatten(item.children, goesInto, list)
  }
  return list
}

/** The name of the first record with that value; empty when there is none. */
export function nameOf<Source extends object>(
  value: TreeValue,
  records: readonly Source[],
  fields: TreeFields<Source>,
): string {
  const { valueField = 'id', labelField = 'name', childrenField = 'sysDeptInfo' } = fields
  for (const record of records) {
    const values = record as Fields
    if (values[valueField] === value) return String(values[labelField] ?? '')
    const below = nameOf(value, (values[childrenField] as Source[] | null) ?? [], fields)
    if (below) return below
  }
  return ''
}
