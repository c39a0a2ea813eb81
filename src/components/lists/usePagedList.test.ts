import { expect, it, vi } from 'vitest'
import type { ServerResponse } from '@/api/request'
import { usePagedList } from './usePagedList'

vi.mock('@/app/pageStack', () => ({ onShow() {} }))

interface Page {
  list: number[]
  total?: number
  isLastPage?: boolean
}

const from = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

/** Each request waits until the test answers it: with a page or, after a failure, with nothing. */
function open(options?: Parameters<typeof usePagedList>[1]) {
  const asked: string[] = []
  const waiting: ((page?: Page) => void)[] = []
  const list = usePagedList(({ pageNum, pageSize }) => {
    asked.push(`${pageNum} of ${pageSize}`)
    return new Promise<ServerResponse<Page> | undefined>(resolve =>
      waiting.push(data => resolve(data && { code: 1000, msg: '', data, rows: undefined!, total: 0 })),
    )
  }, options)
  return {
    ...list,
    asked,
    /** Answers the request with that number, from 0. */
    async answer(request: number, page?: Page) {
      waiting[request](page)
      await new Promise(setImmediate)
    },
  }
}

it('drops what an earlier tab or search still brings, however late', async () => {
  const { items, loading, finished, reload, loadMore, answer } = open()
  void loadMore()
  void reload({ clear: true })
  await answer(0, { list: from(1, 10), total: 10 })
  expect([items.value, loading.value, finished.value]).toEqual([[], true, false])
  await answer(1, { list: [71], total: 30 })
  void loadMore()
  void reload({ clear: true })
  await answer(3, { list: [81], total: 1 })
  await answer(2, { list: [72], total: 30 })
  expect([items.value, loading.value, finished.value]).toEqual([[81], false, true])
})

it('asks for a page once at a time, and again when it failed', async () => {
  const { items, failed, loadMore, asked, answer } = open()
  void loadMore()
  void loadMore()
  await answer(0, { list: from(1, 10), total: 12 })
  void loadMore()
  await answer(1)
  expect([failed.value, items.value.length]).toEqual([true, 10])
  void loadMore()
  await answer(2, { list: [11, 12], total: 12 })
  expect([failed.value, items.value]).toEqual([false, from(1, 12)])
  void loadMore()
  expect(asked).toEqual(['1 of 10', '2 of 10', '2 of 10'])
})

it('starts anew under the reader, who keeps the place', async () => {
  const { items, reload, loadMore, asked, answer } = open()
  void loadMore()
  await answer(0, { list: from(1, 10), total: 31 })
  void loadMore()
  await answer(1, { list: from(11, 20), total: 31 })
  void reload()
  expect(items.value).toEqual(from(1, 20))
  await answer(2)
  void loadMore()
  await answer(3, { list: from(0, 19), total: 32 })
  void loadMore()
  // One more has come in since: 19 has moved to this page.
  await answer(4, { list: from(19, 28), total: 33 })
  expect(items.value).toEqual(from(0, 28))
  expect(asked.slice(2)).toEqual(['1 of 20', '1 of 20', '3 of 10'])
})

it.each<[string, Parameters<typeof usePagedList>[1], Page, boolean]>([
  ['all have come', {}, { list: from(1, 10), total: 10 }, true],
  ['a short page, but more in total', {}, { list: from(1, 9), total: 12 }, false],
  ['no total and a short page', {}, { list: from(1, 9) }, true],
  ['a full page', { end: 'short' }, { list: from(1, 10), total: 10 }, false],
  ['a short page', { end: 'short' }, { list: from(1, 9), total: 99 }, true],
  ['nothing', {}, { list: [], total: 5 }, true],
  ['its flag says so', {}, { list: from(1, 10), isLastPage: true }, true],
  ['its flag says no', {}, { list: from(1, 9), isLastPage: false }, false],
])('ends after a page: %s', async (_, options, page, end) => {
  const { loadMore, finished, answer } = open(options)
  void loadMore()
  await answer(0, page)
  expect(finished.value).toBe(end)
})
