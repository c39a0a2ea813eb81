import { getExamDetails } from '@/api/approvals'
import { hideLoading, showLoading, toast } from '@/app/toasts'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { approvalStep, fieldsOf } from '@/chat/noticeKinds'
import { accent, noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'
import { useSignedIn } from '@/stores/signedIn'

interface Approval {
  workflowId: string
  extendTitle?: string
  actionType?: 'chat' | 'pass' | 'rebut' | 'new' | 'sponsorMsg'
  sponsorName?: string
  workflowTemplateName?: string
  /** After a decision: 1 if the next approver gets the notice, 2 if the initiator does. */
  status?: number
  optName?: string
  isPass?: boolean
  createTime?: string
  rebutReason?: string
}

const openApproval = (id: string) => openPage('/examine_packages/examine/details', { id })

/** Withdrawn approvals don't open. Rejected ones only open for their initiator, who may start them again. */
async function openCurrent(workflowId: string) {
  const page = topPage()
  void showLoading()
  const approval = (await getExamDetails({ workflowId }).finally(hideLoading))?.data.mod
  // The user may have left the page.
  if (page !== topPage()) return
  if (approval?.status === 4) return toast('工作流已撤回')
  if (approval?.status === 3 && approval.sponsor !== useSignedIn().user?.userId) return toast('工作流已驳回')
  void openApproval(workflowId)
}

const approvalCard = noticeCard<Approval>(info => ({
  headline: info.extendTitle,
  lines: [
    approvalStep(fieldsOf(info)),
    ['发起时间：', info.createTime],
    info.rebutReason && ['驳回原因：', info.rebutReason],
  ],
  footer: accent('查看'),
  tap: () => openCurrent(info.workflowId),
}))

const reminderCard = noticeCard<{ info?: string; workflowId: string }>(({ info, workflowId }) => ({
  lines: [['提示： ', info]],
  footer: '系统自动提醒',
  tapFooter: () => openApproval(workflowId),
}))

interface Comment {
  optName?: string
  workflowTemplateName?: string
  actionType?: string
  createTime?: string
  des?: string
}

const commentCard = noticeCard<Comment>(({ optName, workflowTemplateName, actionType, createTime, des }) => ({
  lines: [
    (actionType || 'approval') === 'approval' && [optName, ' 评论了 ', workflowTemplateName],
    ['发起时间：', createTime],
  ],
  footer: des,
}))

const replyCard = noticeCard<{ replyText?: string; remark?: string }>(({ replyText, remark }) => ({
  lines: ['你有一条评论消息回复：', ['内容：', replyText]],
  footer: ['来自', remark, '评论'],
}))

export const chat: ChatExtension = {
  cards: { approval: approvalCard, updTime: reminderCard, comment: commentCard, commentReply: replyCard },
}
