import { shallowReactive } from 'vue'
import { withRefusal } from '@/api/refusals'
import type { ServerResponse } from '@/api/request'
import { onPullDownRefresh, onRefused, onShow, onRemoteChange } from '@/app/navigation/pageStack'

export interface PageQuery {
  pageNum: number
  pageSize: number
}

/** The records of an answer: they stand in `rows`, `data.list`, `data.data.list` or `data` itself. */
export type ItemOf<Data, Row> = unknown extends Row
  ? Data extends { list: (infer Item)[] } | { data: { list: (infer Item)[] } } | (infer Item)[]
    ? Item
    : never
  : Row

interface Options {
  pageSize?: number
  /** Off when the owner calls `reload` itself. */
  reloadOnShow?: boolean
}

/** Records are told apart by their `id`; where it has another name, that name has to be given. */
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

/** The server gives the user no such list. */
class NotForUser extends Error {}

/** The answer to the request that `load` begins with. */
export async function loadOrThrow<Answer>(load: () => Promise<Answer | undefined>) {
  const { answer, refused } = await withRefusal(load)
  if (answer) return answer
  throw refused ? new NotForUser('没有权限查看列表') : new Error('没有收到列表')
}

/** The smallest page that begins before the end of so many records, and has as many new ones as asked for. */
function pageAcross(end: number, more: number) {
  for (let size = more + 1; ; size++) {
    const pageNum = Math.floor(Math.max(end - 1, 0) / size) + 1
    if (pageNum * size >= end + more) return { pageNum, size }
  }
}

/** The most records that one request asks for, since the server gives no more of those with long texts. */
const mostAtOnce = 100

export interface PagedRecords<Item> {
  /** Replaced as a whole; a page may do so too, to show a change before the server has answered. */
  items: readonly Item[]
  /** The number of all records, also of those that have not come yet. */
  total: number
  loading: boolean
  finished: boolean
  /** "gone": the server gives the user no such list. */
  failed: boolean | 'gone'
  keyOf: (item: Item) => PropertyKey
  loadMore: () => Promise<void>
  /**
   * Starts anew. What shows stays until the new records are there, and the reader keeps the place in them;
   * `clear` is for another search or tab.
   */
  reload: (options?: { clear?: boolean }) => Promise<void>
}

/**
 * A list that loads page by page, for `<PagedList :list>`, and again when its page comes back to the top or is
 * pulled down, and when the server has refused a change. It shows each record once, also while others add and
 * remove some. A failed page is asked for again, not skipped, and answers of an earlier search or tab are dropped.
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
  /** How many pages have come. */
  let pages = 0
  /** What is asked for next, also after it has failed. */
  let due = firstPages
  let run = 0

  const list: PagedRecords<Item> = shallowReactive({
    items: [] as Item[],
    total: 0,
    loading: false,
    finished: false,
    failed: false,
    keyOf,
    loadMore,
    reload({ clear = false } = {}) {
      run++
      if (clear) {
        list.items = []
        pages = 0
      }
      list.loading = list.finished = false
      due = firstPages
      return loadMore()
    },
  })

  async function ask(pageNum: number, size: number) {
    return contentOf<Item>(await loadOrThrow(() => load({ pageNum, pageSize: size })))
  }

  /** All records of the first pages, in as few requests as can be. */
  async function firstPages(count = Math.max(pages, 1)) {
    const perRequest = Math.min(count, Math.max(Math.floor(mostAtOnce / pageSize), 1))
    const requests = Math.ceil(count / perRequest)
    const size = perRequest * pageSize
    const parts = await Promise.all(Array.from({ length: requests }, (_, index) => ask(index + 1, size)))
    return { parts, size, count: requests * perRequest, before: [] as readonly Item[] }
  }

  async function nextPage(): ReturnType<typeof firstPages> {
    const { pageNum, size } = pageAcross(list.items.length, pageSize)
    const part = await ask(pageNum, size)
    // The end of what shows comes once more. Records further up were added, removed or moved when it has changed.
    const end = list.items.slice((pageNum - 1) * size)
    const moved =
      (part.total !== undefined && part.total !== list.total) ||
      end.some((item, index) => !part.list[index] || keyOf(part.list[index]) !== keyOf(item))
    return moved
      ? firstPages(pages + 1)
      : { parts: [part], size, count: Math.ceil((pageNum * size) / pageSize), before: list.items }
  }

  async function loadMore() {
    if (list.loading || list.finished) return
    list.loading = true
    list.failed = false
    const mine = run
    const answer = await due().catch((error: Error) => {
      console.error(error)
      return error
    })
    if (mine !== run) return
    list.loading = false
    if (answer instanceof Error) {
      list.failed = answer instanceof NotForUser ? 'gone' : true
      return
    }
    const { parts, size, count, before } = answer
    const last = parts.at(-1)!
    const records = new Map([...before, ...parts.flatMap(part => part.list)].map(item => [keyOf(item), item]))
    list.items = [...records.values()]
    list.total = last.total ?? list.items.length
    list.finished =
      last.isLastPage ??
      (!last.list.length ||
        (last.total === undefined
          ? last.list.length !== size || records.size === before.length
          : records.size >= last.total))
    pages = count
    due = nextPage
  }

  // A list that is being asked for, or failed, may be what the server refused.
  onRefused(() => (pages && !list.loading && !list.failed ? list.reload() : undefined))
  if (reloadOnShow) {
    const again = () => (pages || list.failed ? list.reload() : undefined)
    onShow(again)
    onPullDownRefresh(again)
    onRemoteChange(again)
  }
  return list
}
