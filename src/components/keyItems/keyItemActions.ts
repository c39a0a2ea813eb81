import { delKeyPoint, editKeyPriority, importIstop, updateStatus } from '@/api/keyItems'
import type { KeyItem } from '@/api/records/keyItems'
import { toast, sysToast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'

/** What the cards of `KeyItemList` do, for its `v-on`, in a list that shows it. */
export function keyItemActions(list: { reload: () => Promise<unknown> }) {
  async function change(request: Promise<unknown>) {
    if (await request) void sysToast('操作成功', 'success')
    // After a refusal the stars go back to what holds.
    await list.reload()
  }
  return {
    // The texts of a key item are too long for an address.
    navTo: (path: string, { id }: KeyItem) => openPage(path, { detailItem: JSON.stringify({ id }) }),
    async remove({ id }: KeyItem, status: 2 | 3) {
      // Beside "完成" and "删除" it looks like the way to close them, and nothing takes it back.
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
