import { describe, expect, it, vi } from 'vitest'
import { Tree, type TreeOptions } from './tree'

interface Node {
  id: string
  name?: string
  disabled?: boolean
  sort?: number
  list?: Node[]
}

const fields = { childrenField: 'list' } as const
const company: Node[] = [
  {
    id: 'company',
    list: [
      { id: 'sales', list: [{ id: 'ann' }, { id: 'ben' }] },
      { id: 'shop', list: [{ id: 'cat' }, { id: 'dan', disabled: true }] },
      { id: 'boss' },
    ],
  },
]

function open(options: TreeOptions<Node> = {}, data = company) {
  const tree = new Tree<Node>({ ...fields, ...options })
  tree.build(data)
  const item = (key: string) => tree.datalist.find(item => item.key === key)!
  return {
    tree,
    item,
    tap: (key: string) => tree.handleCheckChange(item(key)),
    /** Ticked keys, then partly ticked ones in brackets. */
    ticks: () =>
      [...tree.nodes(2).map(({ key }) => key), ...tree.nodes(1).map(({ key }) => `(${key})`)].join(' '),
    lines: () =>
      tree
        .shown()
        .map(({ item }) => item.key)
        .join(' '),
  }
}

describe('ticks', () => {
  it.each([
    ['one of two', {}, ['ann'], 'ann (company) (sales)'],
    ['both', {}, ['ann', 'ben'], 'sales ann ben (company)'],
    ['a department and back', {}, ['sales', 'sales'], ''],
    ['a half-ticked department', {}, ['ann', 'sales'], 'sales ann ben (company)'],
    ['one out of a ticked department', {}, ['sales', 'ben'], 'ann (company) (sales)'],
    ['around someone disabled', {}, ['shop'], 'shop cat (company)'],
    ['someone disabled', {}, ['dan'], ''],
    ['each by itself', { checkStrictly: true }, ['sales', 'cat'], 'sales cat'],
  ])('follow taps: %s', (_, options, taps, expected) => {
    const { tap, ticks } = open({ showCheckbox: true, ...options })
    taps.forEach(tap)
    expect(ticks()).toBe(expected)
  })

  it.each([
    ['a department', {}, ['sales'], 'sales ann ben (company)'],
    ['someone disabled', {}, ['dan', 'boss'], 'boss (company)'],
    ['someone disabled, when allowed', { checkedDisabled: true }, ['dan'], 'dan (company) (shop)'],
    ['someone unknown', {}, ['eve'], ''],
  ])('are set by key: %s', (_, options, keys, expected) => {
    const { tree, ticks } = open({ showCheckbox: true, ...options })
    tree.setCheckedKeys(keys)
    expect(ticks()).toBe(expected)
    tree.setCheckedKeys(keys, false)
    expect(ticks()).toBe('')
  })

  it('are applied when their items exist, and survive new records', () => {
    const tree = new Tree<Node>({ ...fields, showCheckbox: true })
    tree.setCheckedKeys(['ann'])
    tree.build(company)
    expect(tree.nodes(2).map(({ key }) => key)).toEqual(['ann'])
    tree.build([{ id: 'new', list: [{ id: 'ann' }, { id: 'eve' }] }])
    expect(tree.nodes(2).map(({ key }) => key)).toEqual(['ann'])
  })

  it('belong to one group only if `isGroupMode` is set', () => {
    const groups = [
      { id: 'g1', list: [{ id: 'ann' }, { id: 'ben' }] },
      { id: 'g2', list: [{ id: 'ann' }] },
    ]
    const { tap, ticks, tree } = open({ showCheckbox: true, isGroupMode: true }, groups)
    tap('g1_ann')
    expect(ticks()).toBe('g1_ann (g1)')
    expect(tree.nodes(2)[0].originalKey).toBe('ann')
  })
})

it('chooses one item at a time and marks its parents', () => {
  const { tree, tap, ticks } = open()
  tap('ann')
  tap('cat')
  expect(ticks()).toBe('cat (company) (shop)')
  expect(tree.checkedKeys).toEqual(['cat'])
  tap('cat')
  expect(ticks()).toBe('')
})

it('allows only items without children if `onlyRadioLeaf` is set', () => {
  const { tap, ticks } = open({ onlyRadioLeaf: true })
  expect(tap('sales')).toBe(false)
  tap('boss')
  expect(ticks()).toBe('boss')
})

describe('expanding', () => {
  it('expands all parents of a key, and collapses everything below a collapsed item', async () => {
    const { tree, item, lines } = open()
    tree.setExpandedKeys(['sales'])
    expect(lines()).toBe('company sales ann ben shop boss')
    await tree.handleExpandedChange(item('company'))
    expect(lines()).toBe('company')
    await tree.handleExpandedChange(item('company'))
    expect(lines()).toBe('company sales shop boss')
    tree.build(company)
    expect(lines()).toBe('company sales shop boss')
  })

  it('shows the chosen item', () => {
    const { tree, lines } = open({ expandChecked: true })
    tree.setCheckedKeys('cat')
    expect(lines()).toBe('company sales shop cat dan boss')
  })

  it('loads children once, and retries after a failure', async () => {
    const loadApi = vi
      .fn()
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValueOnce(undefined)
      .mockResolvedValueOnce([{ id: 'ann', list: [{ id: 'kid' }] }])
      .mockResolvedValue([])
    const { tree, item, lines } = open({ loadMode: true, loadApi }, [{ id: 'a' }, { id: 'b' }])
    for (let failure = 0; failure < 2; failure++) {
      await tree.handleExpandedChange(item('a'))
      expect(item('a')).toMatchObject({ expand: false, loading: false, showArrow: true })
    }
    await tree.handleExpandedChange(item('a'))
    expect(lines()).toBe('a ann b')
    await tree.handleExpandedChange(item('b'))
    expect(item('b')).toMatchObject({ isLeaf: true, showArrow: false })
    await tree.handleExpandedChange(item('a'))
    await tree.handleExpandedChange(item('a'))
    expect(loadApi).toHaveBeenCalledTimes(4)
  })
})

it('sorts siblings, and keeps children below their parents', () => {
  const { tree } = open({}, [
    { id: 'c', sort: 3, list: [{ id: 'c1' }] },
    { id: 'a', sort: 1 },
    { id: 'b', sort: 1 },
  ])
  expect(tree.datalist.map(({ key }) => key).join(' ')).toBe('a b c c1')
})

it('finds names at any depth with everything below them, and keeps other ticks', () => {
  const { tree, tap } = open({ showCheckbox: true, defaultExpandAll: true }, [
    {
      id: 'head office',
      name: '总公司',
      list: [
        { id: 'market', name: '市场部', list: [{ id: 'wang', name: '王市' }] },
        { id: 'li', name: '李市明' },
      ],
    },
    { id: 'shop', name: '门店' },
  ])
  tap('shop')
  const found = tree
    .shown(({ name }) => !!name?.includes('市'))
    .map(({ item, level }) => `${level} ${item.key}`)
  expect(found).toEqual(['0 market', '1 wang', '0 li'])
  tap('wang')
  expect(tree.checkedKeys).toEqual(['market', 'wang', 'shop'])
})
