import { getExamDetails } from '@/api/approvals'
import { getReportDetailsApi, getReportPage } from '@/api/report'
import { formatTimer } from '@/app/dates'
import { $t, hideLoading, showLoading } from '@/app/notices'
import { openPage, topPage } from '@/app/pageStack'
import { looselyEqual } from '@/app/values'
import { openWebPage } from '@/components/web-view/openWebPage'
import { useRootStore } from '@/stores/root'
import type { ChatExtension } from '../extensions'
import { accent, noticeCard, type Line } from './notice'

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

interface Report {
  id: string
  title?: string
  typeName?: string
  reporterName?: string
}

/** Reports that were written elsewhere have a page of their own on the web. */
async function openReport(id: string) {
  const page = topPage()
  const report = (await getReportDetailsApi(id))?.data
  // The user may have gone on meanwhile.
  if (!report || page !== topPage()) return
  if (looselyEqual(report.ctype, 1)) return openPage('/common_packages/Report/index', { id })
  const address = (await getReportPage(id))?.data
  if (address && page === topPage()) await openWebPage(address, '成果汇报')
}

const reportCard = noticeCard<Report>(({ id, title, typeName, reporterName }) => ({
  headline: title,
  lines: [
    ['类型：', typeName],
    ['汇报人：', reporterName],
  ],
  footer: '成果汇报',
  tap() {
    void showLoading()
    return openReport(id).finally(hideLoading)
  },
}))

const periods: Record<number, string> = { 1: '日报', 2: '周报', 3: '月报', 4: '季报' }

const missingReportCard = noticeCard<{ msgType?: number; type?: number; createTime?: string }>(
  ({ msgType, type = 0, createTime }) => ({
    headline: { 1: [periods[type], ' 未填写系统提醒'], 2: [periods[type], ' 报表统计'] }[msgType ?? 0],
    lines: [
      msgType === 1 && ['检测到您还未发送 ', periods[type], '，请尽快填写'],
      msgType === 2 && ['成果汇报 ', periods[type], '统计详情，请点击查看更多'],
      ['发送时间：', formatTimer(createTime, true)],
    ],
    footer: ['成果汇报', msgType === 1 ? '系统提醒' : '统计'],
    tap: () => openPage('/subPackages/report/index'),
  }),
)

/** Approvals, comments and reports. */
export const chat: ChatExtension = {
  cards: {
    approval: { card: approvalCard, label: '[工作流处理]', isReduced: true },
    updTime: { card: reminderCard, label: '[工作流自动提醒]', isReduced: true },
    comment: { card: commentCard, label: '[评论消息]', isReduced: true },
    commentReply: { card: replyCard, label: '[评论回复]', isReduced: true },
    workReport: { card: reportCard, label: '[成果汇报]', isReduced: true },
    result_report_remind: { card: missingReportCard },
  },
}
