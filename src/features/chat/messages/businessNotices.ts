import { TYPES, type ChatMessage } from '@/chat/client/types'

/** The names of business notices by their kind (`description`). */
const labels = new Map(
  Object.entries({
    contractAudit: '[合同审核]',
    agencyJob_remind: '[工单提醒]',
    target_remind: '[工单提醒]',
    approval: '[工作流处理]',
    updTime: '[工作流自动提醒]',
    comment: '[评论消息]',
    commentReply: '[评论回复]',
    workReport: '[成果汇报]',
    rulesAndregulations: '[奖惩提报]',
    rewards_punishment_remind: '[系统自动提醒]',
    public: '[云盘分享]',
    onlineEditFile: '[rora]',
    articleShare: '[知识库分享]',
    knowledgeBaseReview: '[智库审核提醒]',
    must: '[智库自动提醒]',
    expressShare: '[快递分享]',
    faq: '[常见问题]',
    orderReview: '[采购订单]',
    customerConfirm: '[客户信息确认]',
    customSample: '[样品订制]',
    customSampleInfo: '[样品信息]',
    customSampleConfirm: '[样品订制信息]',
    productInfo: '[产品信息]',
    bill: '[账单审核]',
    plan: '[目标计划]',
    planTips: '[目标计划提示]',
    pbmApprove: '[绩效单审核]',
    pbmReview: '[绩效复盘]',
    pbmReviewConfirm: '[绩效复盘]',
    pbmParticipantNotice: '[绩效通知]',
    interview: '[绩效面谈]',
    interviewConfirm: '[绩效面谈]',
    offer: '[报价]',
    reply: '[消息回复]',
    customMsgZ: '[消息置顶]',
    group_create: '[群聊创建]',
    agencyJob: '[工单提醒]',
  }),
)

/** What a notice is called where it has no card. Nothing for a kind without a name. */
export const isTypeMsg = (kind: string) => labels.get(kind) ?? ''

/** Left out while the list is reduced to what people write. */
const reduced = new Set([
  'comment',
  'plan',
  'approval',
  'agencyJob_remind',
  'target_remind',
  'expressShare',
  'articleShare',
  'workReport',
  'onlineEditFile',
  'bill',
  'public',
  'commentReply',
  'interview',
  'interviewConfirm',
  'pbmReview',
  'pbmReviewConfirm',
  'pbmApprove',
  'pbmParticipantNotice',
  'planTips',
  'offer',
  'faq',
  'productInfo',
  'customSample',
  'customSampleConfirm',
  'rulesAndregulations',
  'rewards_punishment_remind',
  'customSampleInfo',
  'orderReview',
  'customerConfirm',
  'contractAudit',
  'updTime',
  'must',
  'newTargetPlan',
  'periodic_task_reminded',
])

const notForwarded = new Set([
  'pbmParticipantNotice',
  'pbmApprove',
  'pbmReviewConfirm',
  'pbmReview',
  'interviewConfirm',
  'interview',
  'bill',
  'customMsgZ',
])

const kindOf = (message: ChatMessage) => (message.type === TYPES.CUSTOM ? message.payload.description : '')

export const isBusinessNotice = (message: ChatMessage) => reduced.has(kindOf(message))

/** Can be chosen among several messages. */
export const blackForward = (message: ChatMessage) => !notForwarded.has(kindOf(message))
