import { delKeyPoint, editKeyPriority, importIstop, updateStatus } from '@/api/keyItems'
import type { KeyItem } from '@/api/records/keyItems'
import { toast, sysToast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'

/** Returns the handlers for all events of `KeyItemList`, for its `v-on`. */
export function keyItemActions(list: { reload: () => Promise<unknown> }) {
  async function change(request: Promise<unknown>) {
    if (await request) void sysToast('操作成功', 'success')
    // This also resets the stars if the server has refused the change.
    await list.reload()
  }
  return {
    // The texts of a key item are too long for a URL.
    navTo: (path: string, { id }: KeyItem) => openPage(path, { detailItem: JSON.stringify({ id }) }),
    async remove({ id }: KeyItem, status: 2 | 3) {
      // Next to "完成" and "删除", "取消" looks as if it only hid these buttons. Cancelling can't be undone.
      const words = { yes: '取消重点', no: '不取消', danger: true }
      if (status === 3 && !(await ask('确定取消吗？', words))) return
      await change(updateStatus({ id, status }))
    },
    isTopChange: (pin: { id: string; operation: 1 | 2 }) => change(importIstop(pin)),
    rateChange: (id: string, priority: number) => change(editKeyPriority({ id, priority })),
    async del(id: string) {
      if (!(await ask('确定删除吗？', { danger: true, run: () => delKeyPoint(id) }))) return
      toast('删除成功')
      await list.reload()
    },
  }
}
