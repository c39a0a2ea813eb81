import { shallowReactive } from 'vue'
import { withRefusal } from '@/api/refusals'
import type { ServerResponse } from '@/api/request'
import { onPullDownRefresh, onRefused, onShow, onRemoteChange } from '@/app/navigation/pageStack'

export interface PageQuery {
  pageNum: number
  pageSize: number
}

/** Type of the records in a response, which are in `rows`, `data.list`, `data.data.list` or `data` itself. */
export type ItemOf<Data, Row> = unknown extends Row
  ? Data extends { list: (infer Item)[] } | { data: { list: (infer Item)[] } } | (infer Item)[]
    ? Item
    : never
  : Row

interface Options {
  pageSize?: number
  /** `false` if the component calls `reload` itself. */
  reloadOnShow?: boolean
}

/** Records are identified by their field `id`. The option `id` names another field. */
export type OptionsOf<Item> = Options &
  ([Item] extends [{ id: unknown }] ? { id?: keyof Item } : { id: keyof Item })

interface Content<Item> {
  list: Item[]
  total?: number
  isLastPage?: boolean
}

function contentOf<Item>({ data, rows, total }: ServerResponse): Content<Item> {
  const holder = data as (Partial<Content<Item>> & { data?: Content<Item> }) | Item[] | null
  if (rows) return { list: rows as Item[], total }
  if (Array.isArray(holder)) return { list: holder }
  if (holder?.list) return { ...holder, list: holder.list }
  return holder?.data ?? { list: [], total: 0 }
}

class AccessDenied extends Error {}

/** Returns the response of `load`, or throws: `AccessDenied` if the server has refused the first request of `load`. */
export async function loadOrThrow<Answer>(load: () => Promise<Answer | undefined>) {
  const { answer, refused } = await withRefusal(load)
  if (answer) return answer
  throw refused ? new AccessDenied('没有权限查看列表') : new Error('没有收到列表')
}

/** Returns the smallest page that contains the last loaded record and at least `more` new ones. */
function overlappingPage(end: number, more: number) {
  for (let size = more + 1; ; size++) {
    const pageNum = Math.floor(Math.max(end - 1, 0) / size) + 1
    if (pageNum * size >= end + more) return { pageNum, size }
  }
}

/** The server limits pages to this size if records have long texts. */
const maxPageSize = 100

export interface PagedRecords<Item> {
  /** Always replaced as a whole. Components may replace it, too, to show a change before the server has responded. */
  items: readonly Item[]
  /** Number of all records. If the server doesn't send it, that of the loaded ones. */
  total: number
  loading: boolean
  finished: boolean
  /** "gone" if the server doesn't give the user access to the list. */
  failed: boolean | 'gone'
  keyOf: (item: Item) => PropertyKey
  loadMore: () => Promise<void>
  /**
   * Loads the list again. The old records stay until the new ones arrive, and the scroll position is kept. `clear`
   * removes them at once, for another search or tab.
   */
  reload: (options?: { clear?: boolean }) => Promise<void>
}

/**
 * A list with pagination, for `<PagedList :list>`. It is loaded again when its page is shown again or pulled down,
 * when data were changed elsewhere, and after the server has refused a change. Each record is shown once, even while
 * others add and remove some. The user can retry failed pages. Responses for an earlier search or tab are ignored.
 */
export function usePagedList<Data, Row>(
  load: (page: PageQuery) => Promise<ServerResponse<Data, Row> | undefined>,
  ...[options]: object extends OptionsOf<ItemOf<Data, Row>>
    ? [options?: OptionsOf<ItemOf<Data, Row>>]
    : [options: OptionsOf<ItemOf<Data, Row>>]
): PagedRecords<ItemOf<Data, Row>> {
  type Item = ItemOf<Data, Row>
  const { pageSize = 10, reloadOnShow = true, id = 'id' } = options ?? {}
  const keyOf = (item: Item) => (item as Record<PropertyKey, PropertyKey>)[id as PropertyKey]
  let loadedPages = 0
  let nextRequest = loadFirstPages
  let latestRun = 0
  let latestReload: Promise<void> | undefined

  const list: PagedRecords<Item> = shallowReactive({
    items: [] as Item[],
    total: 0,
    loading: false,
    finished: false,
    failed: false,
    keyOf,
    loadMore,
    reload({ clear = false } = {}) {
      latestRun++
      if (clear) {
        list.items = []
        loadedPages = 0
      }
      list.loading = list.finished = false
      nextRequest = loadFirstPages
      return (latestReload = loadMore())
    },
  })

  async function loadPage(pageNum: number, size: number) {
    return contentOf<Item>(await loadOrThrow(() => load({ pageNum, pageSize: size })))
  }

  /** Loads all records of the first pages with as few requests as possible. */
  async function loadFirstPages(count = Math.max(loadedPages, 1)) {
    const perRequest = Math.min(count, Math.max(Math.floor(maxPageSize / pageSize), 1))
    const requests = Math.ceil(count / perRequest)
    const size = perRequest * pageSize
    const pages = await Promise.all(Array.from({ length: requests }, (_, index) => loadPage(index + 1, size)))
    return { pages, size, count: requests * perRequest, before: [] as readonly Item[] }
  }

  async function loadNextPage(): ReturnType<typeof loadFirstPages> {
    const { pageNum, size } = overlappingPage(list.items.length, pageSize)
    const page = await loadPage(pageNum, size)
    // The new page repeats the last shown records. If they differ now, records above were added, removed or moved.
    const overlap = list.items.slice((pageNum - 1) * size)
    const hasChanged =
      (page.total !== undefined && page.total !== list.total) ||
      overlap.some((item, index) => !page.list[index] || keyOf(page.list[index]) !== keyOf(item))
    return hasChanged
      ? loadFirstPages(loadedPages + 1)
      : { pages: [page], size, count: Math.ceil((pageNum * size) / pageSize), before: list.items }
  }

  async function loadMore() {
    if (list.loading || list.finished) return
    list.loading = true
    list.failed = false
    const thisRun = latestRun
    const result = await nextRequest().catch((error: Error) => {
      console.error(error)
      return error
    })
    // Callers wait for the new records, which the latest run brings.
    if (thisRun !== latestRun) return latestReload
    list.loading = false
    if (result instanceof Error) {
      list.failed = result instanceof AccessDenied ? 'gone' : true
      return
    }
    const { pages, size, count, before } = result
    const last = pages.at(-1)!
    const records = new Map([...before, ...pages.flatMap(page => page.list)].map(item => [keyOf(item), item]))
    list.items = [...records.values()]
    list.total = last.total ?? list.items.length
    list.finished =
      last.isLastPage ??
      (!last.list.length ||
        (last.total === undefined
          ? last.list.length !== size || records.size === before.length
          : records.size >= last.total))
    loadedPages = count
    nextRequest = loadNextPage
  }

  // If the list is loading or has failed, the refused request may have been for the list.
  onRefused(() => (loadedPages && !list.loading && !list.failed ? list.reload() : undefined))
  if (reloadOnShow) {
    const again = () => (loadedPages || list.failed ? list.reload() : undefined)
    onShow(again)
    onPullDownRefresh(again)
    onRemoteChange(again)
  }
  return list
}
