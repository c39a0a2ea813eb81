import { getExamDetails } from '@/api/approvals'
import type { WorkflowDetails } from '@/api/records/approvals'
import { untilAnswered } from '@/app/untilAnswered'
import { sendNotice } from '@/chat/notices'
import { receiverOf, type Action } from '@/components/approvals/rules/flow'
import { useRootStore } from '@/stores/root'

/** Tells in the chat whoever comes next that an approval waits for them, or the sponsor how it ended. */
export function sendMsg(details: WorkflowDetails, actionType: Action, des = '进入工作流列表') {
  const receiver = receiverOf(details, actionType)
  if (!receiver?.code) return
  const { createBy, workflowTemplateName, workflowId, extendTitle, sponsorName, createTime } = details.mod
  const notice = {
    optName: useRootStore().user?.userName ?? null,
    createBy,
    workflowTemplateName,
    workflowId,
    extendTitle,
    sponsorName,
    createTime,
    nextPrincipal: receiver.name,
    status: receiver.status,
    actionType,
    // For the other clients of the server.
    viewRouter: { path: '/Approvalmodule/Approval/check', query: { workflowId } },
    modulePath: '/Approvalmodule/Approvallist',
    des,
  }
  sendNotice([receiver.code], { data: JSON.stringify(notice), description: 'approval', extension: '' })
}

/** For an approval that has just been started. */
export const sendNewApprovalMsg = (details: WorkflowDetails, des?: string) => sendMsg(details, 'new', des)

/** Tells the first approver. What the notice says comes from the server. */
export async function tellFirstApprover(workflowId: string) {
  const answer = await untilAnswered(() => getExamDetails({ workflowId }, { quiet: true }))
  if (answer) sendNewApprovalMsg(answer.data)
}
