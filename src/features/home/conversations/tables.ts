import type { MessageElement } from '@/chat/client/types'
import { imgConf } from '@/app/pictures'
import { serverConfig } from '@/platform/settings'

const { Home_To_Do_2x, front_page_focus_2x, Home_Approval_2x } = imgConf.conversation
const appIcon = (name: string) => `${serverConfig.apiBackUrl}/${name}.png`

export const aiPicture = appIcon('aiR')
export const systemPicture = appIcon('xitong')

/** The shortcuts over the conversations. */
export const gripList = [
  { img: Home_To_Do_2x, name: '智库', url: '/subPackages/knowledge/index', count: 0 },
  { img: front_page_focus_2x, name: '重点', url: '/subPackages/importList/importList', count: 0 },
  { img: Home_Approval_2x, name: '工作流', url: '/examine_packages/examine/index', count: 0 },
  { img: appIcon('AI2'), name: 'AI', url: '/subPackages/AiHeplerList/AiHeplerList', count: 0 },
  { img: appIcon('luyinhuiyi'), name: '听记', url: '/subPackages/meeting/index', count: 0 },
]

export type Tile = (typeof gripList)[number]

/** What the list says of a business notice, by its kind. */
const typeTexts: Record<string, string> = {
  group_create: '创建群聊',
  call: '[通话]',
  expressShare: '快递分享待你查看',
  articleShare: '智库分享待你查看',
  plan: '项目管理待你查看',
  approval: '工作流消息待你查看',
  workReport: '成果汇报待你查看',
  onlineEditFile: 'rora待你查看',
  bill: '账单审核待你查看',
  commentReply: '评论消息待你查看',
  interview: '绩效面谈待你查看',
  interviewConfirm: '绩效面谈待确认',
  pbmReview: '绩效复盘待你查看',
  pbmReviewConfirm: '绩效复盘信息',
  pbmApprove: '绩效单待你处理',
  pbmParticipantNotice: '发起了绩效通知',
  planTips: '发起了项目计划',
  offer: '发起了样品报价',
  rulesAndregulations: '奖惩提报',
  rewards_punishment_remind: '系统自动提醒',
  orderReview: '订单信息',
  public: '分享了云盘文件',
  customMsgZ: '置顶了消息',
  agencyJob_remind: '工单系统自动提醒',
  knowledgeBaseReview: '智库审核待处理提醒',
}

/** Kinds come from other phones: a name that every object knows must find nothing. */
export const typeText = (kind: string) => (Object.hasOwn(typeTexts, kind) ? typeTexts[kind] : undefined)

const fileLabels: [types: string, label: string][] = [
  ['doc docx', '[Wold文档]'],
  ['xls xlsx', '[Excel文档]'],
  ['ppt', '[PPT文档]'],
  ['txt', '[文本文档]'],
  ['xmind', '[思维导图文档]'],
  ['pdf', '[PDF文档]'],
  ['zip rar 7z', '[压缩文件]'],
  ['list polder', '[文件夹]'],
  ['jpg jpeg png psd', '[图片]'],
  ['mp4 avi mov rmvb flv', '[视频]'],
]

function fileLabel(fileType: unknown) {
  const type = String(fileType ?? '').toLowerCase()
  return fileLabels.find(([types]) => types.split(' ').includes(type))?.[1] ?? '[文件]'
}

/** The preview of a quoted message or a shared file; nothing for other kinds and for unreadable data. */
export function lastMsgText(payload: Extract<MessageElement, { type: 'TIMCustomElem' }>['payload']) {
  if (payload.data === 'group_create') return '欢迎各位群友'
  try {
    const data = JSON.parse(payload.data) as { replyContent?: string; fileType?: string } | null
    if (payload.description === 'reply') return data?.replyContent
    if (payload.description === 'yunPan') return fileLabel(data?.fileType)
  } catch {
    // The client's own text tells enough.
  }
}
