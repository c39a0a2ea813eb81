import { getExamDetails } from '@/api/approvals'
import { $t } from '@/app/notices'
import { openPage, topPage } from '@/app/pageStack'
import { accent, noticeCard, type Line } from '@/features/chat/cards/notice'
import type { ChatExtension } from '@/features/chat/extensions'
import { useRootStore } from '@/stores/root'

interface Approval {
  workflowId: string
  extendTitle?: string
  actionType?: 'chat' | 'pass' | 'rebut' | 'new' | 'sponsorMsg'
  sponsorName?: string
  workflowTemplateName?: string
  /** 1 the receiver decides now, 2 it came back to who started it. */
  status?: number
  optName?: string
  isPass?: boolean
  createTime?: string
  rebutReason?: string
}

const openApproval = (id: string) => openPage('/examine_packages/examine/details', { id })

/** A withdrawn approval can't be opened. A refused one opens for its sponsor, who may start it again. */
async function openCurrent(workflowId: string) {
  const page = topPage()
  const approval = (await getExamDetails({ workflowId }))?.data.mod
  // The user may have gone on meanwhile.
  if (page !== topPage()) return
  if (approval?.status === 4) return $t('工作流已撤回')
  if (approval?.status === 3 && approval.sponsor !== useRootStore().user?.userId) return $t('工作流已驳回')
  void openApproval(workflowId)
}

const passed: Record<number, string> = { 1: '待你处理', 2: '已处理完成' }
const refused: Record<number, string> = { 1: '已驳回，待你处理', 2: '已驳回，请重新发起' }

function sentence(info: Approval): Line {
  const { sponsorName, workflowTemplateName, status = 0 } = info
  const started = [sponsorName, '发起的【', workflowTemplateName, '】']
  switch (info.actionType || 'chat') {
    case 'chat':
      return started
    case 'pass':
      return [...started, passed[status]]
    case 'rebut':
      return [...started, refused[status]]
    case 'new':
      return [sponsorName, ' 刚刚发起了 【', workflowTemplateName, '】待你处理']
    case 'sponsorMsg': {
      const result = info.isPass ? '已通过' : '已驳回'
      return ['你发起的', workflowTemplateName, info.optName, ' ', result, ' 请你查看']
    }
  }
}

const approvalCard = noticeCard<Approval>(info => ({
  headline: info.extendTitle,
  lines: [
    sentence(info),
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

/** What the chat shows of approvals and of the comments on them. */
export const chat: ChatExtension = {
  cards: {
    approval: { card: approvalCard, label: '[工作流处理]', isReduced: true, preview: '工作流消息待你查看' },
    updTime: { card: reminderCard, label: '[工作流自动提醒]', isReduced: true },
    comment: { card: commentCard, label: '[评论消息]', isReduced: true },
    commentReply: { card: replyCard, label: '[评论回复]', isReduced: true, preview: '评论消息待你查看' },
  },
}
