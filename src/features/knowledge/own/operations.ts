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
  /** Only articles in this state: the others that are ticked with them stay as they are. */
  status?: number
  /** Asked before it is done. */
  question?: string
}

/** Lets authors tick several of their articles and do something with all of them. */
export function useOperations<Item extends AnyArticle>(list: PagedRecords<Item>) {
  const { selected, clear, ...selection } = useSelection(() => list.items, idOf)
  const { run: operate } = useAsyncAction(async ({ run, question, status }: Operation) => {
    const fitting = selected.value.filter(article => !status || looselyEqual(article.status, status))
    // Where none fits, the server says why.
    const ids = (fitting.length ? fitting : selected.value).map(idOf)
    const runAll = async () => (await inBatches(ids, run)) === ids.length
    if (!(await (question ? ask(question, { danger: true, run: runAll }) : runAll()))) return
    toast('操作成功')
    clear()
    await list.reload()
  })
  return { selected, clear, ...selection, operate }
}
