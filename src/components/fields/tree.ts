export const unticked = 0
export const partlyTicked = 1
export const ticked = 2
export type CheckedStatus = typeof unticked | typeof partlyTicked | typeof ticked

export type TreeKey = string | number

/** The choice in a tree: a key or, with checkboxes, a list of keys. */
export type TreeValue = TreeKey | readonly TreeKey[] | null | undefined

export const keysOf = (value: TreeValue): TreeKey[] =>
  value === undefined || value === null || value === '' ? [] : ([value].flat() as TreeKey[])

type FieldOf<Source extends object> = keyof Source & string

/** An item of the tree view, created from a record. Callers may only read it. */
export interface TreeItem<Source extends object = object> {
  /** The record's key. If each root is a separate group (`isGroupMode`), the root's key comes first: "sales_ann". */
  key: TreeKey
  originalKey: TreeKey
  groupRootKey: TreeKey | null
  /** The nearest parent first. */
  parentKeys: TreeKey[]
  label: string
  append: string | null
  sort: number
  /** 0 for roots. */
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
  /** Indentation level in the list. */
  level: number
}

type Role = 'value' | 'label' | 'children' | 'disabled' | 'append' | 'leaf' | 'sort'

/** Names of the records' fields. Default: those of departments (`id`, `name` and `sysDeptInfo`). */
export interface TreeFields<Source extends object> {
  valueField?: FieldOf<Source>
  labelField?: FieldOf<Source>
  childrenField?: FieldOf<Source>
}

export interface TreeOptions<Source extends object> extends TreeFields<Source> {
  /** All field names in one object, instead of the single options. */
  field?: Partial<Record<Role | 'key', FieldOf<Source>>>
  disabledField?: FieldOf<Source>
  appendField?: FieldOf<Source>
  leafField?: FieldOf<Source>
  sortField?: FieldOf<Source>
  isLeafFn?: (record: Source) => boolean
  /**
   * Returns whether a tapped item may be chosen. If not, it tells the user why, and the tap expands or collapses the
   * item.
   */
  changeCallback?: (item: TreeItem<Source>) => boolean
  /** Allows several choices. */
  showCheckbox?: boolean
  /** Ticking an item doesn't change its parents and children. */
  checkStrictly?: boolean
  /** Disabled items can be ticked by key, but not with a tap. */
  checkedDisabled?: boolean
  /** Whether `nodes` also returns disabled items. */
  includeDisabled?: boolean
  /** For a single choice: only items without children can be chosen. */
  onlyRadioLeaf?: boolean
  /** Expands the chosen items and their parents, and after a tap on a checkbox everything below it. */
  expandChecked?: boolean
  defaultExpandAll?: boolean
  loadMode?: boolean
  /** Loads the children of an item. Returns `undefined` after a failure. */
  loadApi?: (item: TreeItem<Source>) => Promise<Source[] | null | undefined>
  /** Loads children even if there are some already. */
  alwaysFirstLoad?: boolean
  /** Each root is a group of its own: a person in two groups has two independent checkboxes. */
  isGroupMode?: boolean
}

type Fields = Record<string, unknown>

/** The logic of the tree view: which items are ticked, expanded and visible. */
export class Tree<Source extends object> {
  /** All items, each directly followed by everything below it. */
  datalist: TreeItem<Source>[] = []
  /** The chosen keys, applied again after each `build`. A single choice is a list with one key. */
  checkedKeys: TreeKey[] = []
  /** Applied again after each `build`. */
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
    this.updateItems()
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
      // A copy, because callers put it into their forms.
      originItem: { ...record },
    }
  }

  /** Restores which items are ticked and expanded after they were created again. */
  private updateItems() {
    this.datalist = flatten(this.roots)
    this.checkByKey(this.checkedKeys, true)
    if (!this.options.defaultExpandAll)
      this.expandByKey([...this.expandedKeys, ...(this.options.expandChecked ? this.checkedKeys : [])], true)
  }

  /**
   * Returns the visible rows: items whose parents are all expanded. With a filter, the matching records are at the
   * top level, each only once, with their visible children.
   */
  shown(filter?: (record: Source) => boolean): TreeLine<Source>[] {
    const matches = new Map<TreeKey, TreeItem<Source>>()
    const search = (items: TreeItem<Source>[]) => {
      for (const item of items)
        if (!filter?.(item.originItem)) search(item.children)
        else if (!matches.has(item.key)) matches.set(item.key, item)
    }
    if (filter) search(this.roots)
    return (filter ? [...matches.values()] : this.roots).flatMap(root =>
      flatten([root], item => item.expand).map(item => ({ item, level: item.level - root.level })),
    )
  }

  private parentsOf(item: TreeItem<Source>) {
    return item.parentKeys.map(key => this.datamap.get(key)!)
  }

  private itemsWithKeys(keys: Iterable<TreeKey>) {
    const keySet = new Set(keys)
    return keySet.size ? this.datalist.filter(item => keySet.has(item.key)) : []
  }

  setCheckedKeys(keys: TreeKey | readonly TreeKey[], flag = true) {
    const changedKeys = [keys].flat() as TreeKey[]
    if (!this.options.showCheckbox) {
      this.checkedKeys = flag ? changedKeys.slice(0, 1) : []
      this.checkByKey(changedKeys.slice(0, 1), flag)
    } else if (flag) {
      this.checkedKeys = [...new Set([...this.checkedKeys, ...changedKeys])]
      this.checkByKey(this.checkedKeys, true)
    } else {
      this.checkedKeys = this.checkedKeys.filter(key => !changedKeys.includes(key))
      this.checkByKey(changedKeys, false)
    }
    if (flag && this.options.expandChecked) this.expandByKey(changedKeys, true)
  }

  /** Replaces the choice. Expanded items stay expanded. */
  replaceCheckedKeys(keys: readonly TreeKey[]) {
    for (const item of this.datalist) item.checkedStatus = unticked
    this.checkedKeys = [...keys]
    this.checkByKey(keys, true)
  }

  private checkByKey(keys: readonly TreeKey[], flag: boolean) {
    const items = this.itemsWithKeys(keys).filter(item => !item.disabled || this.options.checkedDisabled)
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

  /** Updates each parent only once, the lowest first: a department may have hundreds of ticked people. */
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

  /** Handles a tap on an item. Returns whether the choice has changed. */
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
    this.tickDuplicates(item, status)
    if (this.options.expandChecked && !this.options.checkStrictly)
      for (const one of [item, ...flatten(item.children)])
        one.expand = one.children.length > 0 && one.showArrow
    // Keys that aren't in the tree stay ticked, such as people who have left the company.
    const missingKeys = this.checkedKeys.filter(key => !this.datamap.has(key))
    this.checkedKeys = [...new Set([...missingKeys, ...this.nodes(ticked).map(({ key }) => key)])]
    return true
  }

  /** A person in two departments is ticked in both. */
  private tickDuplicates(item: TreeItem<Source>, status: CheckedStatus) {
    const changedItems = this.options.checkStrictly ? [item] : flatten([item])
    const keys = changedItems.filter(one => one.checkedStatus === status).map(({ key }) => key)
    const duplicates = this.itemsWithKeys(keys).filter(one => one.checkedStatus !== status && !one.disabled)
    if (duplicates.length) this.tick(duplicates, status)
  }

  nodes(status: CheckedStatus) {
    const { includeDisabled = true } = this.options
    return this.datalist.filter(item => item.checkedStatus === status && (includeDisabled || !item.disabled))
  }

  private expandByKey(keys: Iterable<TreeKey>, flag: boolean) {
    for (const item of this.itemsWithKeys(keys))
      if (flag) for (const one of [item, ...this.parentsOf(item)]) one.expand = one.showArrow
      else this.collapse(item)
  }

  /** Also collapses everything below the item. */
  private collapse(item: TreeItem<Source>) {
    for (const one of [item, ...flatten(item.children)]) {
      one.expand = false
      this.expandedKeys.delete(one.key)
    }
  }

  /** With `isGroupMode`, `group` limits "all" to the tree of one root. */
  setExpandedKeys(keys: readonly TreeKey[] | 'all', flag = true, group?: TreeKey) {
    if (keys === 'all') {
      for (const item of this.datalist)
        if (group === undefined || item.groupRootKey === group) item.expand = flag && item.showArrow
      return
    }
    if (flag) for (const key of keys) this.expandedKeys.add(key)
    this.expandByKey(keys, flag)
  }

  /** Handles a tap on an arrow. Resolves when the children are loaded. */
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
    // Collapsed again, so that the next tap retries.
    if (records === undefined) return this.setExpandedKeys([item.key], false)
    const existingKeys = new Set(flatten(item.children).map(({ originalKey }) => originalKey))
    const newRecords = (records ?? []).filter(
      record => !existingKeys.has((record as Fields)[this.fieldMap.value] as TreeKey),
    )
    item.children = [...item.children, ...this.createItems(newRecords, item)].sort(
      (one, other) => one.sort - other.sort,
    )
    item.loaded = true
    item.isLeaf = !item.children.length
    item.showArrow = item.expand = !item.isLeaf
    this.updateItems()
  }
}

function flatten<Source extends object>(
  items: TreeItem<Source>[],
  shouldDescend: (item: TreeItem<Source>) => boolean = () => true,
  list: TreeItem<Source>[] = [],
) {
  for (const item of items) {
    list.push(item)
    if (item.children.length && shouldDescend(item)) flatten(item.children, shouldDescend, list)
  }
  return list
}

/** Returns the name of the first record with this value, or an empty text. */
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
