import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { approvalStep } from '../../src/chat/noticeKinds'
import type { Stored } from '../storage/records'
import type { Services } from '../services'
import { currentStep, type Approval } from './approvalRecords'

/** "pass" and "rebut" are decisions, and "pass" also has someone decide in place of a leaver. */
type Action = 'new' | 'pass' | 'rebut'

/** Tells whoever decides next that an approval waits for them, or its sponsor how it ended. */
export function notifyNextPerson(
  { people, chat }: Pick<Services, 'people' | 'chat'>,
  approval: Stored<Approval>,
  actionType: Action,
  doer: SessionUser,
) {
  const { id, createId, status, workflowTemplateName, extendTitle, sponsorName, createdAt } = approval
  const { approver, rebutReason } = currentStep(approval)
  const receiver = people.user(status === 1 ? approver : createId)!
  // Who decides on what they ask for themselves would get a chat with themselves.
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
    // 1 decides now, 2 is the sponsor.
    status: actionType === 'new' ? null : status === 1 ? 1 : 2,
    actionType,
    // For the other clients of the server.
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

/** Tells the sponsor, and whoever decides now, that somebody has said something about an approval. */
export function notifyOfComment(
  { chat }: Pick<Services, 'chat'>,
  approval: Stored<Approval>,
  writer: SessionUser,
  answered?: string,
) {
  const { createId, status, workflowTemplateName, createdAt } = approval
  const concerned = new Set([createId, ...(status === 1 ? [currentStep(approval).approver] : [])])
  for (const to of concerned)
    if (to !== writer.userId && to !== answered)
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

/** Tells whoever decides now that they are late. */
export function remindApprover({ chat }: Pick<Services, 'chat'>, approval: Stored<Approval>) {
  const { id, extendTitle, sponsorName, workflowTemplateName } = approval
  const info = `${extendTitle}：${approvalStep({ sponsorName, workflowTemplateName })}已超时，待你处理`
  chat.notify({
    to: currentStep(approval).approver,
    description: 'updTime',
    data: { workflowId: id, info },
  })
}
