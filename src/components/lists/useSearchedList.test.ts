import { expect, it, vi } from 'vitest'
import { useSearchedList } from './useSearchedList'

const { shows, works } = vi.hoisted(() => ({
  shows: [] as (() => unknown)[],
  works: [] as (() => unknown)[],
}))
vi.mock('@/app/navigation/pageStack', () => ({
  onShow: (action: () => unknown) => shows.push(action),
  onRemoteChange: (action: () => unknown) => works.push(action),
  onRefused() {},
  onPullDownRefresh() {},
}))

it('shows changes from another phone, without applying a search text that is being typed', async () => {
  const rows = [{ id: 1 }]
  const asked: string[] = []
  const { form, list, counts, search } = useSearchedList(
    () => ({ title: '' }),
    async ({ title }) => {
      asked.push(title)
      return {
        code: 1000,
        msg: '',
        data: { list: [...rows], total: rows.length },
        rows: undefined!,
        total: 0,
      }
    },
    { count: async ({ title }) => `${title}:${rows.length}` },
  )
  const run = (actions: (() => unknown)[]) => Promise.all(actions.map(action => action()))
  await run(works)
  expect(asked).toEqual([])
  await run(shows)
  form.value.title = '周会'
  await search()
  form.value.title = '周会纪'
  rows.push({ id: 2 })
  await run(works)
  expect(asked).toEqual(['', '周会', '周会'])
  expect([list.items, counts.value, form.value.title]).toEqual([rows, '周会:2', '周会纪'])
})

it('keeps a tab that was just selected when a change arrives before its numbers', async () => {
  const counted: (() => void)[] = []
  const asked: number[] = []
  const { form } = useSearchedList(
    () => ({ role: 1 }),
    async ({ role }) => {
      asked.push(role)
      return { code: 1000, msg: '', data: { list: [{ id: 1 }], total: 1 }, rows: undefined!, total: 1 }
    },
    {
      id: 'id',
      tabs: ['role'],
      count: () => new Promise<object>(resolve => counted.push(() => resolve({}))),
      choose: { role: () => ({}) },
    },
  )
  await shows.at(-1)!()
  form.value.role = 2
  await new Promise(setImmediate)
  void works.at(-1)!()
  for (const answer of counted) answer()
  await new Promise(setImmediate)
  expect([asked[0], asked.at(-1)]).toEqual([1, 2])
})
