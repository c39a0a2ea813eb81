import { computed } from 'vue'
import { workflowTotal } from '@/api/approvals'
import { getEmailCount } from '@/api/email'
import { getWorkOrderStatusNub } from '@/api/workOrder'
import { useRootStore } from '@/stores/root'

/** Counts the mail, work orders and approvals that wait for the user, for the store and the tabs' badges. */
export function useCounts() {
  const store = useRootStore()
  /** Mail and work orders together: the badge of the workbench. */
  const workbenchNumber = computed(() => store.emailCount + store.workOrderCount)

  async function countApprovals() {
    const count = (await workflowTotal())?.data?.count
    if (count) store.setConversationCount({ workflow: count.waitme })
  }

  async function countWorkbench() {
    const [mail, orders] = await Promise.all([
      getEmailCount(),
      getWorkOrderStatusNub({ typeArray: [1, 3], showType: 5 }),
    ])
    // Without an answer the former numbers stay.
    if (mail) store.setEmailCount(Number(mail.data || 0))
    if (!orders) return
    const { completed = 0, notStart = 0, overdue = 0, underway = 0 } = orders.data ?? {}
    store.setWorkOrderCount(completed + notStart + overdue + underway)
  }

  const refreshCounts = () => store.token && Promise.all([countApprovals(), countWorkbench()])

  return { workbenchNumber, refreshCounts }
}
