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
