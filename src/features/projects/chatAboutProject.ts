import type { PlanTimes } from '@/api/records/projects'
import { toast } from '@/app/toasts'
import { topPage } from '@/app/navigation/pageStack'
import { TYPES } from '@/chat/client/types'
import { askClient, chatClient } from '@/chat/currentClient'
import { openChat } from '@/chat/openChat'
import { ensureFriends } from '@/chat/sending'
import { ask } from '@/components/dialogs/ask'

interface Subject extends PlanTimes {
  targetPlanId: string
  title: string
  tabName: string
  startTime: string
  endTime: string
}

/** After a confirmation, sends the project as a card and opens the chat. */
export async function chatAboutProject(to: string, project: Subject, name: string) {
  if (!to) return
  const page = topPage()
  if (!(await ask(`把项目发送给${name}？`))) return
  const { targetPlanId, title, tabName, distanceTime, startTimeDuration, startTime, endTime } = project
  const data = {
    optName: name || null,
    targetPlanId,
    title,
    tabName,
    distanceTime,
    startTimeDuration,
    startTime,
    endTime,
    endTimeDuration: project.endTimeDuration,
    // Used by other clients of the server.
    modulePath: '/target/targetplanlist_1',
    des: '进入目标计划列表',
  }
  const payload = { description: 'plan', data: JSON.stringify(data), extension: '' }
  try {
    await ensureFriends([to], toast)
    const message = { to, conversationType: TYPES.C2C, payload, needReadReceipt: true }
    const card = (await chatClient()).createCustomMessage(message)
    // No push notice, since the user will write a message next.
    await askClient(client => client.sendMessage(card))
    // The user may have left the page.
    if (page === topPage()) await openChat(TYPES.C2C + to)
  } catch (error) {
    console.error('plan', to, error)
  }
}
