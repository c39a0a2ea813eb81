import { watch } from 'vue'
import { delKeyPoint, editKeyPriority, importIstop, updateStatus } from '@/api/keyItems'
import type { KeyItem } from '@/api/records/keyItems'
import { toast, sysToast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'
import type { PagedRecords } from '@/components/lists/usePagedList'

/**
 * Returns the handlers for all events of `KeyItemList`, for its `v-on`. `isInProgressOnly`: whether the list leaves out
 * completed items.
 */
export function keyItemActions(list: PagedRecords<KeyItem>, isInProgressOnly = () => false) {
  /** Items whose completion the server hasn't confirmed yet. A list that loads in the meantime still has them. */
  const completing = new Set<string>()
  function hideCompleting() {
    const others = list.items.filter(({ id }) => !completing.has(id))
    if (isInProgressOnly() && others.length < list.items.length) list.items = others
  }
  watch(() => list.items, hideCompleting, { flush: 'sync' })

  async function change(request: Promise<unknown>) {
    if (await request) void sysToast('操作成功', 'success')
    // This also resets the stars if the server has refused the change.
    await list.reload()
  }
  return {
    // The texts of a key item are too long for a URL.
    navTo: (path: string, { id }: KeyItem) => openPage(path, { detailItem: JSON.stringify({ id }) }),
    async remove({ id }: KeyItem, status: 2 | 3) {
      const run = () => updateStatus({ id, status })
      if (status === 2) {
        // Not only after reloading: if the rows below moved then, the next tap could complete the wrong item.
        completing.add(id)
        hideCompleting()
        return change(run().finally(() => completing.delete(id)))
      }
      // Next to "完成" and "删除", "取消" looks as if it only hid these buttons. Cancelling can't be undone.
      const words = { yes: '取消重点', no: '不取消', danger: true }
      if (await ask('确定取消吗？', { ...words, run, reload: list.reload }))
        void sysToast('操作成功', 'success')
    },
    isTopChange: (pin: { id: string; operation: 1 | 2 }) => change(importIstop(pin)),
    rateChange: (id: string, priority: number) => change(editKeyPriority({ id, priority })),
    async del(id: string) {
      const run = () => delKeyPoint(id)
      if (await ask('确定删除吗？', { danger: true, run, reload: list.reload })) toast('删除成功')
    },
  }
}
