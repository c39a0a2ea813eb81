import { ref } from 'vue'
import { workflowTotal } from '@/api/approvals'
import { sessionToken } from '@/api/currentSession'
import { getEmailCount } from '@/api/email'
import { getWorkOrderStatusNub } from '@/api/workOrder'
import { useCountsStore } from '@/stores/counts'

/** Counts work orders, approvals and unread mails, for the store and the numbers on the tabs. */
export function useCounts() {
  const counts = useCountsStore()
  /** Unread mails plus work orders, for the workbench tab. */
  const workbenchCount = ref(0)

  async function countApprovals() {
    const count = (await workflowTotal())?.data?.count
    if (count) counts.approvals = count.waitme
  }

  async function countWorkbench() {
    const [mail, orders] = await Promise.all([
      getEmailCount(),
      getWorkOrderStatusNub({ typeArray: [1, 3], showType: 5 }),
    ])
    const mailCount = Number(mail?.data || 0)
    counts.unreadMails = mailCount
    const { completed = 0, notStart = 0, overdue = 0, underway = 0 } = orders?.data ?? {}
    const orderCount = completed + notStart + overdue + underway
    if (orders) counts.workOrders = orderCount
    workbenchCount.value = mailCount + orderCount
  }

  const refreshCounts = () => sessionToken.value && Promise.all([countApprovals(), countWorkbench()])

  return { workbenchCount, refreshCounts }
}
