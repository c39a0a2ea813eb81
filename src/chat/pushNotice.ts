import { appToast } from '@/api/chat'
import { callNotice, pushAlias } from '@/api/records/push'
import { isImg, isMp4 } from '@/app/fileNames'
import { useRootStore } from '@/stores/root'
import { TYPES, type ChatClient, type ChatMessage } from './client/types'

/** What a notice says of a message that is no plain text, by its kind or by the tag of the business notice. */
const pushNoticeTexts: Record<string, string> = {
  img: '发来了一张图片',
  video: '发来了一条视频',
  file: '发来了一份文件',
  groupTip: '群聊提示消息',
  agencyJob_remind: '发来了工单提醒消息',
  target_remind: '发来了工单提醒消息',
  approval: '发来了工作流消息',
  comment: '发来了评论消息',
  plan: '发来了目标计划消息',
  public: '发来了目标计划消息',
  group_create: '群聊创建',
  reply: '发来了回复消息',
  expressShare: '发来了快递分享消息',
  articleShare: '发来了智库分享消息',
  call: callNotice,
  workReport: '发来了工作汇报消息',
  onlineEditFile: '发来了协同文件消息',
  bill: '发来了账单消息',
  commentReply: '发来了评论回复消息',
  interview: '发来了绩效面谈消息',
  interviewConfirm: '发来了绩效面谈消息',
  pbmReview: '发来了绩效复盘消息',
  pbmReviewConfirm: '发来了绩效复盘消息',
  pbmApprove: '发来了绩效审核消息',
  pbmParticipantNotice: '发来了绩效通知消息',
  planTips: '发来了目标计划提示消息',
  offer: '发来了报价消息',
  faq: '发来了常见问题消息',
  productInfo: '发来了产品信息消息',
  customSample: '发来了样品订制消息',
  customSampleInfo: '发来了样品详情消息',
  customSampleConfirm: '发来了样品订制确认消息',
  rulesAndregulations: '发来了奖惩提报消息',
  rewards_punishment_remind: '发来了奖惩提报提醒消息',
  orderReview: '发来了订单通知消息',
  knowledgeBaseReview: '发来了智库审核提醒消息',
}

const kinds: { [Type in ChatMessage['type']]?: string } = {
  [TYPES.TEXT]: 'text',
  [TYPES.IMAGE]: 'img',
  [TYPES.FILE]: 'file',
  [TYPES.GROUP_TIP]: 'groupTip',
  [TYPES.VIDEO]: 'video',
}

/** A file of the cloud drive is told by what it shows. */
function fileKind(data: string) {
  const { filePath } = JSON.parse(data) as { filePath?: string }
  return isImg(filePath) ? 'img' : isMp4(filePath) ? 'video' : 'file'
}

function noticeText(message: ChatMessage) {
  if (message.type === TYPES.TEXT && message.payload.text) return message.payload.text
  let kind = kinds[message.type] ?? ''
  if (message.type === TYPES.CUSTOM) {
    const { description, data } = message.payload
    kind = description === 'yunPan' ? fileKind(data) : description
  }
  return pushNoticeTexts[kind] ?? '发来了一条消息'
}

/** Members of a group beyond these get no notice. */
const mostReceivers = 100

/** Who hears of the message, and what their phones show. */
export async function pushNoticeRequest(client: ChatClient, message: ChatMessage) {
  const { ID, conversationType, to, from, nick } = message
  let text = noticeText(message)
  let receivers = [to]
  let msgTitle = nick
  if (conversationType === TYPES.GROUP) {
    const members = await client.getGroupMemberList({ groupID: to, count: mostReceivers })
    const { group } = (await client.getGroup(to)).data
    receivers = members.data.memberList
      .map(({ userID }) => userID)
      .filter(userID => userID !== useRootStore().user?.userCode)
    msgTitle = `${group.name}群聊`
    text = `${nick}：${text}`
  }
  return {
    alias: receivers.map(pushAlias),
    extras: JSON.stringify({ conversationType, to, from }),
    msgContent: '',
    msgTitle,
    notificationTitle: text,
    // Recalled, it is announced no more.
    messageID: ID,
  }
}

/** Has the receivers' phones announce a sent message. When a group's members can't be fetched, there is no notice. */
export async function sendPushNotice(client: ChatClient, message: ChatMessage) {
  const notice = await pushNoticeRequest(client, message).catch(() => undefined)
  if (notice) await appToast(notice)
}
