import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { approvalStep } from '../../src/chat/noticeKinds'
import type { Stored } from '../storage/records'
import type { Services } from '../services'
import { currentStep, type Approval } from './approvalRecords'

/** "pass" and "rebut" (reject) are decisions. "pass" also notifies the new approver in place of a leaver. */
type Action = 'new' | 'pass' | 'rebut'

/** Notifies the next approver that it is their turn, or the requester of the result. */
export function notifyNextPerson(
  { people, chat }: Pick<Services, 'people' | 'chat'>,
  approval: Stored<Approval>,
  actionType: Action,
  doer: SessionUser,
) {
  const { id, createId, status, workflowTemplateName, extendTitle, sponsorName, createdAt } = approval
  const { approver, rebutReason } = currentStep(approval)
  const receiver = people.user(status === 1 ? approver : createId)!
  if (receiver.userId === doer.userId) return
  const notice = {
    optName: doer.nickName,
    createBy: sponsorName,
    workflowTemplateName,
    workflowId: id,
    extendTitle,
    sponsorName,
    createTime: formatDate(createdAt),
    nextPrincipal: receiver.nickName,
    // After a decision: 1 for the next approver, 2 for the requester.
    status: actionType === 'new' ? null : status === 1 ? 1 : 2,
    actionType,
    // Not used by this app.
    viewRouter: { path: '/Approvalmodule/Approval/check', query: { workflowId: id } },
    modulePath: '/Approvalmodule/Approvallist',
    des: '进入工作流列表',
    ...(rebutReason && { rebutReason }),
  }
  chat.notify({
    to: receiver.userId,
    from: doer.userId,
    description: 'approval',
    data: notice,
  })
}

/** Tells the requester and the current approver of a comment. The person who is answered has already been notified. */
export function notifyOfComment(
  { chat }: Pick<Services, 'chat'>,
  approval: Stored<Approval>,
  writer: SessionUser,
  answeredId?: string,
) {
  const { createId, status, workflowTemplateName, createdAt } = approval
  const receiverIds = new Set([createId, ...(status === 1 ? [currentStep(approval).approver] : [])])
  for (const to of receiverIds)
    if (to !== writer.userId && to !== answeredId)
      chat.notify({
        to,
        from: writer.userId,
        description: 'comment',
        data: {
          optName: writer.nickName,
          workflowTemplateName,
          createTime: formatDate(createdAt),
          des: '来自工作流评论',
        },
      })
}

export function remindApprover({ chat }: Pick<Services, 'chat'>, approval: Stored<Approval>) {
  const { id, extendTitle, sponsorName, workflowTemplateName } = approval
  const info = `${extendTitle}：${approvalStep({ sponsorName, workflowTemplateName })}已超时，待你处理`
  chat.notify({
    to: currentStep(approval).approver,
    description: 'updTime',
    data: { workflowId: id, info },
  })
}
