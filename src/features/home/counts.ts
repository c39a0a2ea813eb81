import { ref } from 'vue'
import { workflowTotal } from '@/api/approvals'
import { getEmailCount } from '@/api/email'
import { getWorkOrderStatusNub } from '@/api/workOrder'
import type { Conversation } from '@/api/records/conversations'
import { useRootStore } from '@/stores/root'

/** The newest notice of a work order or an approval. When another one comes, the counts have changed. */
export function latestTask(conversations: Conversation[]) {
  const tasks = conversations.flatMap(({ lastMessage }) => {
    const payload = lastMessage?.payload
    const isTask = payload && 'description' in payload && /^(workOrder|approval)/.test(payload.description)
    return isTask ? lastMessage! : []
  })
  return tasks.sort((a, b) => b.lastTime - a.lastTime).at(0)?.ID
}

/** Counts the mail, work orders and approvals that wait for the user, for the store and the tabs' badges. */
export function useCounts() {
  const store = useRootStore()
  /** Mail and work orders together: the badge of the workbench. */
  const workbenchNumber = ref(0)

  async function countApprovals() {
    const count = (await workflowTotal())?.data?.count
    if (count) store.setConversationCount({ workflow: count.me })
  }

  async function countWorkbench() {
    const [mail, orders] = await Promise.all([
      getEmailCount(),
      getWorkOrderStatusNub({ typeArray: [1, 3], showType: 5 }),
    ])
    const mailCount = Number(mail?.data || 0)
    store.setEmailCount(mailCount)
    const { completed = 0, notStart = 0, overdue = 0, underway = 0 } = orders?.data ?? {}
    const orderCount = completed + notStart + overdue + underway
    if (orders) store.setWorkOrderCount(orderCount)
    workbenchNumber.value = mailCount + orderCount
  }

  const refreshCounts = () => store.token && Promise.all([countApprovals(), countWorkbench()])

  return { workbenchNumber, refreshCounts }
}
