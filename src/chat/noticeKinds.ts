import { callNotice } from '@/api/records/push'
import { textOfHtml } from '@/app/formatting/textOfHtml'
import { decodeSafely, jsonField } from '@/app/formatting/values'
import type { CustomMessagePayload } from './client/types'

/**
 * All that business notices say beside their cards, for phone and server: one entry for each kind. The kind is the
 * `description` of the message, its record the `data`.
 */

/** The record of a notice. It may come from another version: any field may be missing. */
type Fields = Partial<Record<string, string>>

interface NoticeKind {
  /** Names it where no card can stand: "[工作流处理]". */
  label?: string
  /**
   * What the list of conversations says of it, or else the label. Behind a name in brackets stands what the notice is
   * about. An empty one tells what is in the notice.
   */
  preview?: string
  /** What it is about, its name first: searches find it by this, and work made of it is called so. */
  about?: (fields: Fields) => (string | undefined)[]
  /** What the phone of its sender has others announce. */
  sent?: string
  /** What phones announce when the company tells of it. Nothing for what can wait. */
  news?: (fields: Fields) => string | undefined
  /** Nothing has changed with it: open lists stay as they are, where others load again. */
  isReminder?: true
  /** Left out while a chat is reduced to what people write. */
  isReduced?: true
  /** Can't be chosen among several messages. */
  isFixed?: true
}

/** What has become of someone's part in a work order, by the notice's `sendType`. */
export const outcomes = { 1: '已取消工单', 2: '转派工单', 3: '已完成工单', 4: '已复核工单' }
export type SendType = keyof typeof outcomes
/** Why the company reminds of a work order, by the notice's `reminderType`. */
const reminders: Fields = { 1: '新的工单', 2: '新的工单', 3: '工单即将到期', 4: '工单已逾期' }

/** What is told of a project, by the notice's `type`. */
export const planTips: Record<number, string> = {
  0: '待你审核，请你查看！',
  1: '审核已通过，请你查看！',
  2: '已发布，请你查看！',
  3: '已全部完成，请你复核！',
  4: '复核已通过，请你查看！',
}

/** What is told of a target, by the notice's `type`. */
export const targetSteps: Record<number, string | undefined> = {
  1: '待你查看！',
  2: '进度已更新，待你审核！',
  3: '已驳回，请重新上传！',
}

/** What is told of a contract, by its `status`. */
export const contractStates: Record<number, string | undefined> = {
  1: '合同待你审核！',
  2: '合同已通过，待你查看！',
  3: '合同已驳回，待你查看！',
}

const passed: Fields = { 1: '待你处理', 2: '已处理完成' }
const refused: Fields = { 1: '已驳回，待你处理', 2: '已驳回，请重新发起' }

/** Where an approval stands. */
export function approvalStep(fields: Fields) {
  const { sponsorName = '', workflowTemplateName = '', status = '' } = fields
  const started = `${sponsorName}发起的【${workflowTemplateName}】`
  switch (fields.actionType || 'chat') {
    case 'chat':
      return started
    case 'pass':
      return started + (passed[status] ?? '')
    case 'rebut':
      return started + (refused[status] ?? '')
    case 'new':
      return `${sponsorName} 刚刚发起了 【${workflowTemplateName}】待你处理`
    case 'sponsorMsg': {
      const result = fields.isPass ? '已通过' : '已驳回'
      return `你发起的${workflowTemplateName}${fields.optName ?? ''} ${result} 请你查看`
    }
  }
}

/** What the sender has called a place. */
export const placeName = (link = '') => /poiname=([^&]*)/.exec(link)?.[1] ?? ''

const named = ({ title }: Fields) => [title]
/** What waits for an audit in the CRM has an encoded name. */
const audited = ({ remark, createBy }: Fields) => [decodeSafely(remark || createBy)]
const toAudit = (what: string) => (fields: Fields) => `${what}待你审核：${audited(fields)[0]}`

const noticeKinds = {
  // ---- Talk
  reply: {
    label: '[消息回复]',
    preview: '',
    about: ({ replyContent }) => [replyContent],
    sent: '发来了回复消息',
  },
  yunPan: { preview: '', about: ({ fileName }) => [fileName] },
  textLink: { preview: '[链接]', about: ({ link }) => [placeName(link)] },
  customMsgZ: { label: '[消息置顶]', preview: '置顶了消息', isFixed: true },
  call: { label: '[通话]', sent: callNotice },
  group_create: { label: '[群聊创建]', preview: '创建群聊', sent: '群聊创建' },
  sentChatHistory: { preview: '[聊天记录]' },

  // ---- Files
  public: {
    label: '[云盘分享]',
    preview: '分享了云盘文件',
    about: named,
    sent: '发来了目标计划消息',
    isReduced: true,
  },
  onlineEditFile: {
    label: '[rora]',
    preview: 'rora待你查看',
    about: ({ fileName, title, remark }) => [fileName, title, remark],
    sent: '发来了协同文件消息',
    isReduced: true,
  },
  newTipOnlineEditFile: {
    preview: '[协同文件提醒]',
    about: ({ fileName, title, remark }) => [fileName, title, remark],
  },

  // ---- Work orders and to-dos
  workOrder: {
    preview: '[工单]',
    about: named,
    news: ({ title, sendType }) => `${outcomes[Number(sendType) as SendType] ?? '工单'}：${title}`,
  },
  workOrder_remind: {
    preview: '[工单]',
    about: named,
    news: ({ title, reminderType = '' }) => `${reminders[reminderType] ?? '工单'}：${title}`,
  },
  work_order_sys_remind: { preview: '[工单统计]' },
  agencyJob_remind: {
    label: '[工单提醒]',
    preview: '工单系统自动提醒',
    about: ({ hint, content, info, desc }) => [hint, content, info, desc],
    sent: '发来了工单提醒消息',
    news: ({ hint, content, info = '' }) => `${hint}：${content ?? info.replace('内容：', '')}`,
    isReduced: true,
  },
  target_remind: {
    label: '[工单提醒]',
    about: ({ hint, content, info, desc }) => [hint, content, info, desc],
    sent: '发来了工单提醒消息',
    isReduced: true,
  },
  agencyJob: { label: '[工单提醒]' },

  // ---- Approvals
  approval: {
    label: '[工作流处理]',
    preview: '工作流消息待你查看',
    about: ({ sponsorName = '', workflowTemplateName = '', extendTitle }) => [
      `${sponsorName}发起的${workflowTemplateName}`,
      extendTitle,
    ],
    sent: '发来了工作流消息',
    news(fields) {
      const { actionType, status, workflowTemplateName, extendTitle } = fields
      const isGranted = actionType === 'pass' && status === '2'
      const step = isGranted ? `你发起的【${workflowTemplateName}】已通过` : approvalStep(fields)
      return [extendTitle, step].filter(Boolean).join('：')
    },
    isReduced: true,
  },
  updTime: {
    label: '[工作流自动提醒]',
    about: ({ info }) => [info],
    news: ({ info }) => info,
    isReduced: true,
  },
  comment: {
    label: '[评论消息]',
    about: ({ workflowTemplateName, optName }) => [workflowTemplateName, optName],
    sent: '发来了评论消息',
    news: ({ optName, workflowTemplateName }) => `${optName} 评论了 ${workflowTemplateName}`,
    isReduced: true,
  },
  commentReply: {
    label: '[评论回复]',
    preview: '评论消息待你查看',
    about: ({ replyText, remark }) => [replyText, remark],
    sent: '发来了评论回复消息',
    news: ({ replyText }) => `评论回复：${replyText}`,
    isReduced: true,
  },

  // ---- Reports, attendance, meetings, reminders
  workReport: {
    label: '[成果汇报]',
    preview: '成果汇报待你查看',
    about: ({ title, typeName, reporterName }) => [title, typeName, reporterName],
    sent: '发来了工作汇报消息',
    news: ({ title, typeName = '成果汇报' }) => `${typeName}：${title}`,
    isReduced: true,
  },
  result_report_remind: { preview: '[成果汇报提醒]' },
  // The others answer to what the user has just done, or come when the day is over: at midnight nobody is woken.
  attendanceReminder: {
    preview: '[考勤提醒]',
    news: ({ adReminderType = '' }) => (({ 4: '缺卡提醒', 7: '打卡提醒' }) as Fields)[adReminderType],
    isReminder: true,
  },
  scheduleReminder: { preview: '[排班提醒]' },
  meeting_remind: {
    preview: '[会议提醒]',
    about: ({ meetingName, createBy }) => [meetingName, createBy],
    // Also sent as an invitation, days before the start.
    news: ({ meetingName, stime = '' }) => `会议提醒：${meetingName}，${stime.slice(5, 16)} 开始`,
  },
  periodic_task_reminded: {
    preview: '[周期事务提醒]',
    about: ({ content = '' }) => [textOfHtml(content)],
    news: ({ content = '' }) => textOfHtml(content),
    isReminder: true,
    isReduced: true,
  },

  // ---- Projects and targets
  plan: {
    label: '[目标计划]',
    preview: '项目管理待你查看',
    about: ({ tabName, title = '' }) => [tabName ? `${tabName}-${title}` : title],
    sent: '发来了目标计划消息',
    isReduced: true,
  },
  planTips: {
    label: '[目标计划提示]',
    preview: '发起了项目计划',
    about: named,
    sent: '发来了目标计划提示消息',
    news: ({ title, type }) => `${title} ${planTips[Number(type)]}`,
    isReduced: true,
  },
  newTargetPlan: {
    preview: '[目标计划]',
    about: named,
    news: ({ title, type }) => `目标计划【${title}】${targetSteps[Number(type)]}`,
    isReduced: true,
  },
  targetPlanReport: { preview: '[目标进度汇报]', about: named },
  target_plan_sys_remind: { preview: '[目标计划提醒]', about: named },

  // ---- Customers and trade
  customerAudit: { preview: '[客户审核]', about: audited, news: toAudit('CRM客户') },
  quatationAudit: { preview: '[报价单审核]', about: audited, news: toAudit('CRM报价') },
  orderAudit: { preview: '[订单审核]', about: audited, news: toAudit('CRM订单') },
  // What waits for an audit has no title; what tells of its outcome has one.
  contractAudit: {
    label: '[合同审核]',
    about: fields => (fields.title ? named(fields) : audited(fields)),
    news: fields =>
      fields.title
        ? `【${fields.title}】${contractStates[Number(fields.status)]}`
        : toAudit('CRM合同')(fields),
    isReduced: true,
  },
  customVisit: {
    preview: '[客户拜访]',
    about: ({ customerName, personnelName, address }) => [customerName, personnelName, address],
    news: ({ customerName, startTime = '' }) => `邀您一起去拜访${customerName}，${startTime.slice(5, 16)}`,
  },
  customerConfirm: { label: '[客户信息确认]', about: ({ customerName }) => [customerName], isReduced: true },
  customSample: {
    label: '[样品订制]',
    about: ({ text }) => [text],
    sent: '发来了样品订制消息',
    isReduced: true,
  },
  customSampleInfo: {
    label: '[样品信息]',
    about: ({ sampleName }) => [sampleName],
    sent: '发来了样品详情消息',
    isReduced: true,
  },
  customSampleConfirm: {
    label: '[样品订制信息]',
    about: ({ sampleName }) => [sampleName],
    sent: '发来了样品订制确认消息',
    isReduced: true,
  },
  productInfo: {
    label: '[产品信息]',
    about: ({ productName, productModel }) => [productName, productModel],
    sent: '发来了产品信息消息',
    isReduced: true,
  },
  offer: {
    label: '[报价]',
    preview: '发起了样品报价',
    about: ({ sampleName }) => [sampleName],
    sent: '发来了报价消息',
    isReduced: true,
  },
  bill: {
    label: '[账单审核]',
    preview: '账单审核待你查看',
    about: ({ billName }) => [billName],
    sent: '发来了账单消息',
    isReduced: true,
    isFixed: true,
  },
  orderReview: {
    label: '[采购订单]',
    preview: '订单信息',
    about: ({ orderName, newOrderInfoId }) => [orderName, newOrderInfoId],
    sent: '发来了订单通知消息',
    isReduced: true,
  },

  // ---- Knowledge and shares
  articleShare: {
    label: '[知识库分享]',
    preview: '智库分享待你查看',
    about: ({ title, senderName }) => [title, senderName],
    sent: '发来了智库分享消息',
    isReduced: true,
  },
  knowledgeBaseReview: {
    label: '[智库审核提醒]',
    preview: '智库审核待处理提醒',
    about: ({ title }) => [decodeSafely(title)],
    sent: '发来了智库审核提醒消息',
    news: ({ title }) => `智库待审核：${decodeSafely(title)}`,
  },
  must: {
    label: '[智库自动提醒]',
    about: ({ title, info }) => [title, info],
    news: ({ info, userName, title }) => info ?? `${userName}发布了《${title}》`,
    isReduced: true,
  },
  repository_sys_remind: { preview: '[智库统计]' },
  expressShare: {
    label: '[快递分享]',
    preview: '快递分享待你查看',
    about: ({ expriessName, logisticCode, remark }) => [expriessName, logisticCode, remark],
    sent: '发来了快递分享消息',
    isReduced: true,
  },
  faq: {
    label: '[常见问题]',
    about: ({ question, answer }) => [question, answer],
    sent: '发来了常见问题消息',
    isReduced: true,
  },
  userRegister: { preview: '[新用户注册]', about: ({ nickName }) => [nickName] },

  // ---- Performance, rewards and punishments
  pbmApprove: {
    label: '[绩效单审核]',
    preview: '绩效单待你处理',
    about: ({ examinerName, assessmentCycle }) => [examinerName, assessmentCycle],
    sent: '发来了绩效审核消息',
    isReduced: true,
    isFixed: true,
  },
  pbmReview: {
    label: '[绩效复盘]',
    preview: '绩效复盘待你查看',
    about: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    sent: '发来了绩效复盘消息',
    isReduced: true,
    isFixed: true,
  },
  pbmReviewConfirm: {
    label: '[绩效复盘]',
    preview: '绩效复盘信息',
    about: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    sent: '发来了绩效复盘消息',
    isReduced: true,
    isFixed: true,
  },
  pbmParticipantNotice: {
    label: '[绩效通知]',
    preview: '发起了绩效通知',
    about: ({ userName }) => [userName],
    sent: '发来了绩效通知消息',
    isReduced: true,
    isFixed: true,
  },
  interview: {
    label: '[绩效面谈]',
    preview: '绩效面谈待你查看',
    about: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    sent: '发来了绩效面谈消息',
    isReduced: true,
    isFixed: true,
  },
  interviewConfirm: {
    label: '[绩效面谈]',
    preview: '绩效面谈待确认',
    about: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    sent: '发来了绩效面谈消息',
    isReduced: true,
    isFixed: true,
  },
  rulesAndregulations: {
    label: '[奖惩提报]',
    preview: '奖惩提报',
    about: named,
    sent: '发来了奖惩提报消息',
    isReduced: true,
  },
  rewards_punishment_remind: {
    label: '[系统自动提醒]',
    preview: '系统自动提醒',
    about: ({ info }) => [info],
    sent: '发来了奖惩提报提醒消息',
    isReduced: true,
  },
} satisfies Record<string, NoticeKind>

export type NoticeName = keyof typeof noticeKinds
export const noticeNames = Object.keys(noticeKinds) as NoticeName[]

/** Kinds come from other phones: a name that every object knows must find nothing. */
export const noticeKind = (description: string): NoticeKind | undefined =>
  Object.hasOwn(noticeKinds, description) ? noticeKinds[description as NoticeName] : undefined

/** What a record says, and the record of a work order in it. */
export function fieldsOf(record: object): Fields {
  const { detailVo, ...own } = record as { detailVo?: object }
  const known = Object.entries({ ...detailVo, ...own }).filter(
    ([, value]) => ['string', 'number'].includes(typeof value) || value === true,
  )
  return Object.fromEntries(known.map(([name, value]) => [name, String(value)]))
}

/** Some kinds are known by a word in place of their record. */
const recordOf = (data: string) => fieldsOf(jsonField<object>(data, 'parse') ?? {})

/** What a notice is about, its name first. */
export const aboutNotice = ({ description, data }: Pick<CustomMessagePayload, 'description' | 'data'>) =>
  (noticeKind(description)?.about ?? named)(recordOf(data)).flatMap(text => text || [])

/** What phones announce of a notice of the company. */
export const noticeNews = (description: string, data: string) =>
  noticeKind(description)?.news?.(recordOf(data))

const asksReader = /待你|待确认/

/** What the list of conversations says of a notice. Whoever has sent it is asked for nothing. */
export function noticePreview(notice: CustomMessagePayload, isMine = false) {
  const { label, preview = label } = noticeKind(notice.description) ?? {}
  const text = isMine && label && asksReader.test(preview ?? '') ? label : preview
  if (!text?.startsWith('[')) return text
  return [text, ...aboutNotice(notice).slice(0, 1)].join(' ')
}
