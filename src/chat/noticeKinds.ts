import { callNoticeText } from '@/api/records/push'
import { textOfHtml } from '@/app/formatting/textOfHtml'
import { decodeSafely, jsonField } from '@/app/formatting/values'
import type { CustomMessagePayload } from './client/types'

/**
 * Texts for business notices outside their cards. Used by the app and the server. A notice is a message whose
 * `description` is the kind of notice and whose `data` is its record.
 */

/** The record of a notice. Other versions of the app may have sent it, so any field may be missing. */
type Fields = Partial<Record<string, string>>

interface NoticeKind {
  /** Text where there is no room for the card: "[工作流处理]". */
  label?: string
  /**
   * Text in the conversation list; default: `label`. If it is in brackets, the title follows. If it is empty, the
   * list shows the content.
   */
  preview?: string
  /** Title and details, for searches. Work orders and key items that are created from the notice get its title. */
  titleAndDetails?: (fields: Fields) => (string | undefined)[]
  /** Push text if a user sends the notice. */
  userPushText?: string
  /** Push text if the company server sends the notice. Without one, there is no push notice. */
  companyPushText?: (fields: Fields) => string | undefined
  /** Reminders change no data, so open lists don't reload. */
  isReminder?: true
  /** Hidden while the user has turned off business notices in the chat. */
  isReduced?: true
  /** Can't be selected when the user selects several messages. */
  isUnselectable?: true
}

/** Latest event of a work order, by `sendType`. */
export const outcomes = { 1: '已取消工单', 2: '转派工单', 3: '已完成工单', 4: '已复核工单' }
export type SendType = keyof typeof outcomes
/** Reason for a reminder of a work order, by `reminderType`. */
const reminders: Fields = { 1: '新的工单', 2: '新的工单', 3: '工单即将到期', 4: '工单已逾期' }

/** News about a project, by `type`. */
export const planTips: Record<number, string> = {
  0: '待你审核，请你查看！',
  1: '审核已通过，请你查看！',
  2: '已发布，请你查看！',
  3: '已全部完成，请你复核！',
  4: '复核已通过，请你查看！',
}

/** News about a target, by `type`. */
export const targetSteps: Record<number, string | undefined> = {
  1: '待你查看！',
  2: '进度已更新，待你审核！',
  3: '已驳回，请重新上传！',
}

/** News about a contract, by `status`. */
export const contractStates: Record<number, string | undefined> = {
  1: '合同待你审核！',
  2: '合同已通过，待你查看！',
  3: '合同已驳回，待你查看！',
}

const passedTexts: Fields = { 1: '待你处理', 2: '已处理完成' }
const rejectedTexts: Fields = { 1: '已驳回，待你处理', 2: '已驳回，请重新发起' }

/** Describes the latest step of an approval. */
export function approvalStep(fields: Fields) {
  const { sponsorName = '', workflowTemplateName = '', status = '' } = fields
  const started = `${sponsorName}发起的【${workflowTemplateName}】`
  switch (fields.actionType || 'chat') {
    case 'chat':
      return started
    case 'pass':
      return started + (passedTexts[status] ?? '')
    case 'rebut':
      return started + (rejectedTexts[status] ?? '')
    case 'new':
      return `${sponsorName} 刚刚发起了 【${workflowTemplateName}】待你处理`
    case 'sponsorMsg': {
      const result = fields.isPass ? '已通过' : '已驳回'
      return `你发起的${workflowTemplateName}${fields.optName ?? ''} ${result} 请你查看`
    }
  }
}

/** The name of a shared place, from its link. */
export const placeName = (link = '') => /poiname=([^&]*)/.exec(link)?.[1] ?? ''

const titleOnly = ({ title }: Fields) => [title]
/** In requests to approve a CRM record, `remark` is the record's name, URL-encoded. */
const auditedName = ({ remark, createBy }: Fields) => [decodeSafely(remark || createBy)]
const auditPushText = (what: string) => (fields: Fields) => `${what}待你审核：${auditedName(fields)[0]}`

const noticeKinds = {
  // ---- Messages
  reply: {
    label: '[消息回复]',
    preview: '',
    titleAndDetails: ({ replyContent }) => [replyContent],
    userPushText: '发来了回复消息',
  },
  yunPan: { preview: '', titleAndDetails: ({ fileName }) => [fileName] },
  textLink: { preview: '[链接]', titleAndDetails: ({ link }) => [placeName(link)] },
  customMsgZ: { label: '[消息置顶]', preview: '置顶了消息', isUnselectable: true },
  call: { label: '[通话]', userPushText: callNoticeText },
  group_create: { label: '[群聊创建]', preview: '创建群聊', userPushText: '群聊创建' },
  sentChatHistory: { preview: '[聊天记录]' },

  // ---- Files
  public: {
    label: '[云盘分享]',
    preview: '分享了云盘文件',
    titleAndDetails: titleOnly,
    userPushText: '发来了目标计划消息',
    isReduced: true,
  },
  onlineEditFile: {
    label: '[rora]',
    preview: 'rora待你查看',
    titleAndDetails: ({ fileName, title, remark }) => [fileName, title, remark],
    userPushText: '发来了协同文件消息',
    isReduced: true,
  },
  newTipOnlineEditFile: {
    preview: '[协同文件提醒]',
    titleAndDetails: ({ fileName, title, remark }) => [fileName, title, remark],
  },

  // ---- Work orders and to-dos
  workOrder: {
    preview: '[工单]',
    titleAndDetails: titleOnly,
    companyPushText: ({ title, sendType }) => `${outcomes[Number(sendType) as SendType] ?? '工单'}：${title}`,
  },
  workOrder_remind: {
    preview: '[工单]',
    titleAndDetails: titleOnly,
    companyPushText: ({ title, reminderType = '' }) => `${reminders[reminderType] ?? '工单'}：${title}`,
  },
  work_order_sys_remind: { preview: '[工单统计]' },
  agencyJob_remind: {
    label: '[工单提醒]',
    preview: '工单系统自动提醒',
    titleAndDetails: ({ hint, content, info, desc }) => [hint, content, info, desc],
    userPushText: '发来了工单提醒消息',
    companyPushText: ({ hint, content, info = '' }) => `${hint}：${content ?? info.replace('内容：', '')}`,
    isReduced: true,
  },
  target_remind: {
    label: '[工单提醒]',
    titleAndDetails: ({ hint, content, info, desc }) => [hint, content, info, desc],
    userPushText: '发来了工单提醒消息',
    isReduced: true,
  },
  agencyJob: { label: '[工单提醒]' },

  // ---- Approvals
  approval: {
    label: '[工作流处理]',
    preview: '工作流消息待你查看',
    titleAndDetails: ({ sponsorName = '', workflowTemplateName = '', extendTitle }) => [
      `${sponsorName}发起的${workflowTemplateName}`,
      extendTitle,
    ],
    userPushText: '发来了工作流消息',
    companyPushText(fields) {
      const { actionType, status, workflowTemplateName, extendTitle } = fields
      const isGranted = actionType === 'pass' && status === '2'
      const step = isGranted ? `你发起的【${workflowTemplateName}】已通过` : approvalStep(fields)
      return [extendTitle, step].filter(Boolean).join('：')
    },
    isReduced: true,
  },
  updTime: {
    label: '[工作流自动提醒]',
    titleAndDetails: ({ info }) => [info],
    companyPushText: ({ info }) => info,
    isReduced: true,
  },
  comment: {
    label: '[评论消息]',
    titleAndDetails: ({ workflowTemplateName, optName }) => [workflowTemplateName, optName],
    userPushText: '发来了评论消息',
    companyPushText: ({ optName, workflowTemplateName }) => `${optName} 评论了 ${workflowTemplateName}`,
    isReduced: true,
  },
  commentReply: {
    label: '[评论回复]',
    preview: '评论消息待你查看',
    titleAndDetails: ({ replyText, remark }) => [replyText, remark],
    userPushText: '发来了评论回复消息',
    companyPushText: ({ replyText }) => `评论回复：${replyText}`,
    isReduced: true,
  },

  // ---- Reports, attendance, meetings, reminders
  workReport: {
    label: '[成果汇报]',
    preview: '成果汇报待你查看',
    titleAndDetails: ({ title, typeName, reporterName }) => [title, typeName, reporterName],
    userPushText: '发来了工作汇报消息',
    companyPushText: ({ title, typeName = '成果汇报' }) => `${typeName}：${title}`,
    isReduced: true,
  },
  result_report_remind: { preview: '[成果汇报提醒]' },
  // Only these two types are pushed. Others confirm what the user has just done, or are sent at night.
  attendanceReminder: {
    preview: '[考勤提醒]',
    companyPushText: ({ adReminderType = '' }) =>
      (({ 4: '缺卡提醒', 7: '打卡提醒' }) as Fields)[adReminderType],
    isReminder: true,
  },
  scheduleReminder: { preview: '[排班提醒]' },
  meeting_remind: {
    preview: '[会议提醒]',
    titleAndDetails: ({ meetingName, createBy }) => [meetingName, createBy],
    // Includes the start, since invitations are also of this kind, and may be sent days before.
    companyPushText: ({ meetingName, stime = '' }) => `会议提醒：${meetingName}，${stime.slice(5, 16)} 开始`,
  },
  periodic_task_reminded: {
    preview: '[周期事务提醒]',
    titleAndDetails: ({ content = '' }) => [textOfHtml(content)],
    companyPushText: ({ content = '' }) => textOfHtml(content),
    isReminder: true,
    isReduced: true,
  },

  // ---- Projects and targets
  plan: {
    label: '[目标计划]',
    preview: '项目管理待你查看',
    titleAndDetails: ({ tabName, title = '' }) => [tabName ? `${tabName}-${title}` : title],
    userPushText: '发来了目标计划消息',
    isReduced: true,
  },
  planTips: {
    label: '[目标计划提示]',
    preview: '发起了项目计划',
    titleAndDetails: titleOnly,
    userPushText: '发来了目标计划提示消息',
    companyPushText: ({ title, type }) => `${title} ${planTips[Number(type)]}`,
    isReduced: true,
  },
  newTargetPlan: {
    preview: '[目标计划]',
    titleAndDetails: titleOnly,
    companyPushText: ({ title, type }) => `目标计划【${title}】${targetSteps[Number(type)]}`,
    isReduced: true,
  },
  targetPlanReport: { preview: '[目标进度汇报]', titleAndDetails: titleOnly },
  target_plan_sys_remind: { preview: '[目标计划提醒]', titleAndDetails: titleOnly },

  // ---- Customers and trade
  customerAudit: {
    preview: '[客户审核]',
    titleAndDetails: auditedName,
    companyPushText: auditPushText('CRM客户'),
  },
  quatationAudit: {
    preview: '[报价单审核]',
    titleAndDetails: auditedName,
    companyPushText: auditPushText('CRM报价'),
  },
  orderAudit: {
    preview: '[订单审核]',
    titleAndDetails: auditedName,
    companyPushText: auditPushText('CRM订单'),
  },
  // Approval results have a title, requests for approval don't.
  contractAudit: {
    label: '[合同审核]',
    titleAndDetails: fields => (fields.title ? titleOnly(fields) : auditedName(fields)),
    companyPushText: fields =>
      fields.title
        ? `【${fields.title}】${contractStates[Number(fields.status)]}`
        : auditPushText('CRM合同')(fields),
    isReduced: true,
  },
  customVisit: {
    preview: '[客户拜访]',
    titleAndDetails: ({ customerName, personnelName, address }) => [customerName, personnelName, address],
    companyPushText: ({ customerName, startTime = '' }) =>
      `邀您一起去拜访${customerName}，${startTime.slice(5, 16)}`,
  },
  customerConfirm: {
    label: '[客户信息确认]',
    titleAndDetails: ({ customerName }) => [customerName],
    isReduced: true,
  },
  customSample: {
    label: '[样品订制]',
    titleAndDetails: ({ text }) => [text],
    userPushText: '发来了样品订制消息',
    isReduced: true,
  },
  customSampleInfo: {
    label: '[样品信息]',
    titleAndDetails: ({ sampleName }) => [sampleName],
    userPushText: '发来了样品详情消息',
    isReduced: true,
  },
  customSampleConfirm: {
    label: '[样品订制信息]',
    titleAndDetails: ({ sampleName }) => [sampleName],
    userPushText: '发来了样品订制确认消息',
    isReduced: true,
  },
  productInfo: {
    label: '[产品信息]',
    titleAndDetails: ({ productName, productModel }) => [productName, productModel],
    userPushText: '发来了产品信息消息',
    isReduced: true,
  },
  offer: {
    label: '[报价]',
    preview: '发起了样品报价',
    titleAndDetails: ({ sampleName }) => [sampleName],
    userPushText: '发来了报价消息',
    isReduced: true,
  },
  bill: {
    label: '[账单审核]',
    preview: '账单审核待你查看',
    titleAndDetails: ({ billName }) => [billName],
    userPushText: '发来了账单消息',
    isReduced: true,
    isUnselectable: true,
  },
  orderReview: {
    label: '[采购订单]',
    preview: '订单信息',
    titleAndDetails: ({ orderName, newOrderInfoId }) => [orderName, newOrderInfoId],
    userPushText: '发来了订单通知消息',
    isReduced: true,
  },

  // ---- Knowledge and shares
  articleShare: {
    label: '[知识库分享]',
    preview: '智库分享待你查看',
    titleAndDetails: ({ title, senderName }) => [title, senderName],
    userPushText: '发来了智库分享消息',
    isReduced: true,
  },
  knowledgeBaseReview: {
    label: '[智库审核提醒]',
    preview: '智库审核待处理提醒',
    titleAndDetails: ({ title }) => [decodeSafely(title)],
    userPushText: '发来了智库审核提醒消息',
    companyPushText: ({ title }) => `智库待审核：${decodeSafely(title)}`,
  },
  must: {
    label: '[智库自动提醒]',
    titleAndDetails: ({ title, info }) => [title, info],
    companyPushText: ({ info, userName, title }) => info ?? `${userName}发布了《${title}》`,
    isReduced: true,
  },
  repository_sys_remind: { preview: '[智库统计]' },
  expressShare: {
    label: '[快递分享]',
    preview: '快递分享待你查看',
    titleAndDetails: ({ expriessName, logisticCode, remark }) => [expriessName, logisticCode, remark],
    userPushText: '发来了快递分享消息',
    isReduced: true,
  },
  faq: {
    label: '[常见问题]',
    titleAndDetails: ({ question, answer }) => [question, answer],
    userPushText: '发来了常见问题消息',
    isReduced: true,
  },
  userRegister: { preview: '[新用户注册]', titleAndDetails: ({ nickName }) => [nickName] },

  // ---- Performance, rewards and punishments
  pbmApprove: {
    label: '[绩效单审核]',
    preview: '绩效单待你处理',
    titleAndDetails: ({ examinerName, assessmentCycle }) => [examinerName, assessmentCycle],
    userPushText: '发来了绩效审核消息',
    isReduced: true,
    isUnselectable: true,
  },
  pbmReview: {
    label: '[绩效复盘]',
    preview: '绩效复盘待你查看',
    titleAndDetails: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    userPushText: '发来了绩效复盘消息',
    isReduced: true,
    isUnselectable: true,
  },
  pbmReviewConfirm: {
    label: '[绩效复盘]',
    preview: '绩效复盘信息',
    titleAndDetails: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    userPushText: '发来了绩效复盘消息',
    isReduced: true,
    isUnselectable: true,
  },
  pbmParticipantNotice: {
    label: '[绩效通知]',
    preview: '发起了绩效通知',
    titleAndDetails: ({ userName }) => [userName],
    userPushText: '发来了绩效通知消息',
    isReduced: true,
    isUnselectable: true,
  },
  interview: {
    label: '[绩效面谈]',
    preview: '绩效面谈待你查看',
    titleAndDetails: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    userPushText: '发来了绩效面谈消息',
    isReduced: true,
    isUnselectable: true,
  },
  interviewConfirm: {
    label: '[绩效面谈]',
    preview: '绩效面谈待确认',
    titleAndDetails: ({ pbmCycle, remarks }) => [pbmCycle, remarks],
    userPushText: '发来了绩效面谈消息',
    isReduced: true,
    isUnselectable: true,
  },
  rulesAndregulations: {
    label: '[奖惩提报]',
    preview: '奖惩提报',
    titleAndDetails: titleOnly,
    userPushText: '发来了奖惩提报消息',
    isReduced: true,
  },
  rewards_punishment_remind: {
    label: '[系统自动提醒]',
    preview: '系统自动提醒',
    titleAndDetails: ({ info }) => [info],
    userPushText: '发来了奖惩提报提醒消息',
    isReduced: true,
  },
} satisfies Record<string, NoticeKind>

export type NoticeName = keyof typeof noticeKinds
export const noticeNames = Object.keys(noticeKinds) as NoticeName[]

/** Returns undefined for unknown kinds, also for names that all objects have, such as "toString". */
export const noticeKind = (description: string): NoticeKind | undefined =>
  Object.hasOwn(noticeKinds, description) ? noticeKinds[description as NoticeName] : undefined

/** Fields of a notice's record. For work orders, includes those of `detailVo`. */
export function fieldsOf(record: object): Fields {
  const { detailVo, ...own } = record as { detailVo?: object }
  const simpleFields = Object.entries({ ...detailVo, ...own }).filter(
    ([, value]) => ['string', 'number'].includes(typeof value) || value === true,
  )
  return Object.fromEntries(simpleFields.map(([name, value]) => [name, String(value)]))
}

/** Some kinds of notices have a plain word as `data` instead of a record. */
const fieldsOfData = (data: string) => fieldsOf(jsonField<object>(data, 'parse') ?? {})

/** Title and details of a notice. */
export const aboutNotice = ({ description, data }: Pick<CustomMessagePayload, 'description' | 'data'>) =>
  (noticeKind(description)?.titleAndDetails ?? titleOnly)(fieldsOfData(data)).flatMap(text => text || [])

/** Push text for a notice from the company server. */
export const noticeNews = (description: string, data: string) =>
  noticeKind(description)?.companyPushText?.(fieldsOfData(data))

const requestPattern = /待你|待确认/

/** Text for the conversation list. Senders see the label instead of a request such as "待你处理". */
export function noticePreview(notice: CustomMessagePayload, isMine = false) {
  const { label, preview = label } = noticeKind(notice.description) ?? {}
  const text = isMine && label && requestPattern.test(preview ?? '') ? label : preview
  if (!text?.startsWith('[')) return text
  return [text, ...aboutNotice(notice).slice(0, 1)].join(' ')
}
