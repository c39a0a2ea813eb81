import { computed, ref, shallowRef } from 'vue'
import type { ServerResponse } from '@/api/request'
import { onShow } from '@/app/pageStack'

export interface PageQuery {
  pageNum: number
  pageSize: number
}

/** Where the list stands: in `rows`, in `data.list`, in `data.data.list`, or `data` itself. */
type ItemOf<Data, Row> = unknown extends Row
  ? Data extends { list: (infer Item)[] } | { data: { list: (infer Item)[] } } | (infer Item)[]
    ? Item
    : never
  : Row

interface Options {
  pageSize?: number
  /** "total": all records have come. "short": a page was not full. An answer's own `isLastPage` goes first. */
  end?: 'total' | 'short'
  /** Starts anew each time the page comes back to the top. */
  reloadOnShow?: boolean
}

interface Content<Item> {
  list: Item[]
  total?: number
  isLastPage?: boolean
}

function contentOf<Item>({ data, rows, total }: ServerResponse): Content<Item> {
  const holder = data as (Partial<Content<Item>> & { data?: Content<Item> }) | Item[] | null
  if (rows) return { list: rows as Item[], total }
  if (Array.isArray(holder)) return { list: holder, total: holder.length }
  if (holder?.list) return { ...holder, list: holder.list }
  return holder?.data ?? { list: [], total: 0 }
}

/** Records asked for at once when a long list starts anew. */
const mostAtOnce = 200

/**
 * A list that loads page by page, for `PagedList`. A failed page is asked for again, not skipped, and
 * answers of an earlier search or tab are dropped.
 */
export function usePagedList<Data, Row>(
  load: (page: PageQuery) => Promise<ServerResponse<Data, Row> | undefined>,
  { pageSize = 10, end = 'total', reloadOnShow = false }: Options = {},
) {
  type Item = ItemOf<Data, Row>
  const items = shallowRef<Item[]>([])
  const total = ref(0)
  const loading = ref(false)
  const finished = ref(false)
  const failed = ref(false)
  let pageNum = 1
  /** How many pages are asked for at once. */
  let pages = 1
  let run = 0

  async function loadMore() {
    if (loading.value || finished.value) return
    loading.value = true
    failed.value = false
    const mine = run
    const size = pages * pageSize
    const answer = await load({ pageNum, pageSize: size }).catch(error => void console.error(error))
    if (mine !== run) return
    loading.value = false
    if (!answer) {
      failed.value = true
      return
    }
    const page = contentOf<Item>(answer)
    items.value = pageNum === 1 ? page.list : [...items.value, ...newOf(page.list)]
    total.value = page.total ?? items.value.length
    finished.value =
      page.isLastPage ??
      (!page.list.length ||
        (end === 'total' && page.total !== undefined
          ? items.value.length >= page.total
          : page.list.length < size))
    pageNum += pages
    pages = 1
  }

  /** A record that has come in meanwhile moves the last ones of a page to the next. */
  function newOf(list: Item[]) {
    const shown = new Set(items.value.map(item => JSON.stringify(item)))
    return list.filter(item => !shown.has(JSON.stringify(item)))
  }

  /**
   * Starts anew. What shows stays until the new records come, and the reader keeps the place in them, unless
   * the search has changed.
   */
  function reload({ clear = false } = {}) {
    run++
    pageNum = 1
    pages = clear ? 1 : Math.max(1, Math.ceil(Math.min(items.value.length, mostAtOnce) / pageSize))
    loading.value = finished.value = failed.value = false
    if (clear) items.value = []
    return loadMore()
  }

  if (reloadOnShow) {
    let first = true
    onShow(() => (first ? (first = false) : void reload()))
  }

  /** Nothing to show: none yet, or none at all. */
  const empty = computed(() => !items.value.length)
  return { items, total, loading, finished, failed, empty, loadMore, reload }
}
