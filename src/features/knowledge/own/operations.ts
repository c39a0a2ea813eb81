import type { Component } from 'vue'
import { toast } from '@/app/toasts'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { looselyEqual } from '@/app/formatting/values'
import { ask } from '@/components/dialogs/ask'
import type { PagedRecords } from '@/components/lists/usePagedList'
import { inBatches, useSelection } from '@/components/lists/useSelection'
import { idOf, type AnyArticle } from '../article/articles'

export interface Operation {
  name: string
  icon: Component
  run: (ids: string[]) => Promise<unknown>
  /** If set, only selected articles with this status are changed. */
  status?: number
  question?: string
}

/** Lets authors select several of their articles and change them together. */
export function useOperations<Item extends AnyArticle>(list: PagedRecords<Item>) {
  const { selected, clear, ...selection } = useSelection(() => list.items, idOf)
  const { run: operate } = useAsyncAction(async ({ run, question, status }: Operation) => {
    const applicable = selected.value.filter(article => !status || looselyEqual(article.status, status))
    // If none has this status, the request is sent anyway, since the server's response gives the reason.
    const ids = (applicable.length ? applicable : selected.value).map(idOf)
    const runAll = async () => (await inBatches(ids, run)) === ids.length
    const options = { danger: true, run: runAll, reload: list.reload }
    if (!(await (question ? ask(question, options) : runAll()))) return
    toast('操作成功')
    clear()
    if (!question) await list.reload()
  })
  return { selected, clear, ...selection, operate }
}
