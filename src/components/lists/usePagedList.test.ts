import { beforeEach, expect, it, vi } from 'vitest'
import { refusalListener } from '@/api/refusals'
import type { ServerResponse } from '@/api/request'
import { usePagedList } from './usePagedList'

const { shows, refusals } = vi.hoisted(() => ({
  shows: [] as (() => unknown)[],
  refusals: [] as (() => unknown)[],
}))
vi.mock('@/app/navigation/pageStack', () => ({
  onShow: (action: () => unknown) => shows.push(action),
  onRefused: (action: () => unknown) => refusals.push(action),
  onPullDownRefresh() {},
  onRemoteChange() {},
}))
beforeEach(() => {
  shows.length = 0
  refusals.length = 0
})

interface Page {
  list: { id: number }[]
  total?: number
  isLastPage?: boolean
}

const ids = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)
const from = (first: number, last: number) => ids(first, last).map(id => ({ id }))
const answerOf = (data: Page) =>
  ({ code: 1000, msg: '', data, rows: undefined!, total: 0 }) as ServerResponse<Page>

/** Each request waits until the test answers it, with a page or with nothing for a failure. */
function open() {
  const asked: string[] = []
  const waiting: ((page?: Page) => void)[] = []
  const refused: (() => void)[] = []
  const list = usePagedList(({ pageNum, pageSize }) => {
    asked.push(`${pageNum} of ${pageSize}`)
    refused.push(refusalListener()!)
    return new Promise<ServerResponse<Page> | undefined>(resolve =>
      waiting.push(data => resolve(data && answerOf(data))),
    )
  })
  return {
    list,
    asked,
    shown: () => list.items.map(({ id }) => id),
    async answer(request: number, page?: Page) {
      waiting[request](page)
      await new Promise(setImmediate)
    },
    /** Must be called before `answer`. */
    refuse: (request: number) => refused[request](),
  }
}

it('ignores late responses for an earlier tab or search', async () => {
  const { list, shown, answer } = open()
  void list.loadMore()
  void list.reload({ clear: true })
  await answer(0, { list: from(1, 10), total: 10 })
  expect([shown(), list.loading, list.finished]).toEqual([[], true, false])
  await answer(1, { list: from(71, 71), total: 30 })
  void list.loadMore()
  void list.reload({ clear: true })
  await answer(3, { list: from(81, 81), total: 1 })
  await answer(2, { list: from(72, 72), total: 30 })
  expect([shown(), list.loading, list.finished]).toEqual([[81], false, true])
})

it('ends a reload when the new records are shown, even if another reload brings them', async () => {
  const { list, shown, answer } = open()
  const ended = list.reload().then(shown)
  void list.reload()
  await answer(0, { list: from(1, 2) })
  await answer(1, { list: from(2, 2) })
  expect(await ended).toEqual([2])
})

it('distinguishes a list that the server refuses from a failed request', async () => {
  const { list, answer, refuse } = open()
  void list.loadMore()
  await answer(0)
  expect(list.failed).toBe(true)
  void list.reload()
  refuse(1)
  await answer(1)
  expect(list.failed).toBe('gone')
  void list.reload()
  expect(list.failed).toBe(false)
})

it('requests one page at a time, and retries failed ones', async () => {
  const { list, shown, asked, answer } = open()
  void list.loadMore()
  void list.loadMore()
  await answer(0, { list: from(1, 10), total: 12 })
  void list.loadMore()
  await answer(1)
  expect([list.failed, shown().length]).toEqual([true, 10])
  void list.loadMore()
  await answer(2, { list: from(1, 12), total: 12 })
  expect([list.failed, shown()]).toEqual([false, ids(1, 12)])
  void list.loadMore()
  expect(asked).toEqual(['1 of 10', '1 of 20', '1 of 20'])
})

it('reloads all shown records when the page is shown again', async () => {
  const { list, shown, asked, answer } = open()
  shows.forEach(show => show())
  void list.loadMore()
  await answer(0, { list: from(1, 10), total: 31 })
  void list.loadMore()
  await answer(1, { list: from(1, 20), total: 31 })
  shows.forEach(show => show())
  expect(shown()).toEqual(ids(1, 20))
  await answer(2)
  void list.loadMore()
  await answer(3, { list: from(0, 19), total: 32 })
  expect(shown()).toEqual(ids(0, 19))
  expect(asked.slice(2)).toEqual(['1 of 20', '1 of 20'])
})

/** Changes by others while the user scrolls, each before the next page is loaded. */
it.each<[string, (records: number[], page: number) => unknown]>([
  ['nothing', () => {}],
  ['one above is done and gone', records => records.splice(3, 1)],
  ['a new one stands on top', (records, page) => records.unshift(-page)],
  ['a later one comes first', records => records.unshift(...records.splice(25, 1))],
  [
    'one above is gone, another comes at the end',
    (records, page) => records.splice(3, 1) && records.push(-page),
  ],
  ['most are gone', records => records.splice(0, 20)],
])('shows each record once while others make changes: %s', async (_, change) => {
  const records = ids(1, 430)
  const list = usePagedList(async ({ pageNum, pageSize }) =>
    answerOf({
      list: records.slice((pageNum - 1) * pageSize, pageNum * pageSize).map(id => ({ id })),
      total: records.length,
    }),
  )
  for (let page = 1; !list.finished; page++) {
    await list.loadMore()
    if (!list.finished) change(records, page)
  }
  expect(list.items.map(({ id }) => id).sort()).toEqual(records.sort())
})

it.each<[string, Page, boolean]>([
  ['all have come', { list: from(1, 10), total: 10 }, true],
  ['a short page, but more in total', { list: from(1, 9), total: 12 }, false],
  ['no total and a short page', { list: from(1, 9) }, true],
  ['no total and a full page', { list: from(1, 10) }, false],
  ['no total and all at once', { list: from(1, 25) }, true],
  ['nothing', { list: [], total: 5 }, true],
  ['its flag says so', { list: from(1, 10), isLastPage: true }, true],
  ['its flag says no', { list: from(1, 9), isLastPage: false }, false],
])('detects the last page: %s', async (_, page, end) => {
  const { list, answer } = open()
  void list.loadMore()
  await answer(0, page)
  expect(list.finished).toBe(end)
})

it('reloads after a refused change, but not if its own request may have been refused', async () => {
  const { list, shown, asked, answer } = open()
  const refuse = () => refusals.forEach(action => action())
  void list.loadMore()
  refuse()
  await answer(0, { list: from(1, 3), total: 3 })
  refuse()
  await answer(1, { list: from(2, 3), total: 2 })
  expect(shown()).toEqual([2, 3])
  refuse()
  await answer(2)
  refuse()
  expect(asked.length).toBe(3)
})
