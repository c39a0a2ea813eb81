import { serverConfig } from '@/platform/settings'
import { repairElement } from './repairMessages'
import type { WireMessage } from './protocol'
import {
  TYPES,
  type ChatMessage,
  type ConversationType,
  type GroupTipPayload,
  type LastMessage,
  type MergedMessage,
  type MessageElement,
  type NewMessage,
  type SystemNoticePayload,
} from './types'

/** Adds the server's address to the path of a profile picture or upload. */
export const completeAddress = (path: string) =>
  !path || /^(\w+:|\/\/)/.test(path) ? path : `${serverConfig.webViewUrl}/${path.replace(/^\//, '')}`

const conversationOf = (type: ConversationType, peer: string) => (type === TYPES.SYSTEM ? type : type + peer)

/**
 * Converts the addresses in voice messages and forwarded chat histories. The service stores paths, since each phone
 * may reach the server at another address.
 */
function withAddresses<Element extends MessageElement>(element: Element, address: (path: string) => string) {
  if (element.type === TYPES.SOUND) {
    const { url, remoteAudioUrl } = element.payload
    const payload = { ...element.payload, url: address(url), remoteAudioUrl: address(remoteAudioUrl) }
    return { ...element, payload }
  }
  if (element.type === TYPES.MERGED) {
    const messageList = element.payload.messageList.map((message): MergedMessage => ({
      ...message,
      avatar: address(message.avatar),
      messageBody: message.messageBody.map(each => withAddresses(each, address)),
    }))
    return { ...element, payload: { ...element.payload, messageList } }
  }
  return element
}

const ownServer = `${serverConfig.webViewUrl}/`
const storedPath = (address: string) =>
  address.startsWith(ownServer) ? address.slice(ownServer.length - 1) : address

/** A message's content as it is sent to the service. */
export const wirePayload = (message: MessageElement) => withAddresses(message, storedPath).payload

/** Converts a message from the service to the current user's view. */
export function readMessage(wire: WireMessage, me: string): ChatMessage {
  const isOwn = wire.from === me
  const peer = wire.conversationType === TYPES.C2C && !isOwn ? wire.from : wire.to
  return {
    ...withAddresses(repairElement(wire), completeAddress),
    avatar: completeAddress(wire.avatar),
    conversationID: conversationOf(wire.conversationType, peer),
    flow: isOwn ? 'out' : 'in',
    status: 'success',
    isOnlineOnly: false,
  }
}

type Sender = Pick<ChatMessage, 'ID' | 'from' | 'time'>

export function newMessage<Element extends MessageElement>(
  { ID, from, time }: Sender,
  receiver: Omit<NewMessage<unknown>, 'payload'>,
  element: Element,
) {
  const { to, conversationType, needReadReceipt = false, priority, cloudCustomData } = receiver
  return {
    ID,
    from,
    to,
    conversationType,
    conversationID: conversationOf(conversationType, to),
    flow: 'out' as const,
    nick: '',
    nameCard: '',
    avatar: '',
    time,
    sequence: 0,
    random: Math.floor(Math.random() * 2 ** 32),
    priority: priority ?? TYPES.PRIORITY_NORMAL,
    status: 'sending' as const,
    isRevoked: false,
    isPeerRead: false,
    needReadReceipt,
    isOnlineOnly: false,
    cloudCustomData,
    ...element,
  }
}

function memberNames({ memberList, memberCount = memberList.length }: GroupTipPayload) {
  const shown = memberList
    .slice(0, 5)
    .map(({ nick, userID }) => nick || userID)
    .join('、')
  return memberCount > 5 ? `${shown}等${memberCount}人` : shown
}

function changeText({ name, notification }: GroupTipPayload['changedFields'] = {}) {
  if (notification) return `发布了群公告：${notification}`
  if (notification === '') return '撤下了群公告'
  return name ? `修改群聊名称为：${name}` : '修改了群资料'
}

/** The text that a group shows when its members or its profile have changed. */
export function groupTipText(tip: GroupTipPayload) {
  const operator = tip.operatorNick || tip.operatorID
  const members = memberNames(tip) || operator
  switch (tip.operationType) {
    case 1:
      return `${members}加入群聊`
    case 2:
      return `${members}退出群聊`
    case 3:
      return `${members}被移出群聊`
    case 4:
      return `${members}成为管理员`
    case 5:
      return `${members}不再是管理员`
    case 6:
      return tip.changedFields?.ownerID
        ? `${members}成为新群主`
        : `${operator}${changeText(tip.changedFields)}`
    case 7:
      return `${members}的群内资料已修改`
  }
}

const systemTexts: Record<number, string> = { 4: '你已被移出群聊', 5: '群聊已解散' }

/** In characters: more don't fit in a line of the conversation list. */
const maxPreviewLength = 200

const previews: { [Type in MessageElement['type']]: (payload: never) => string } = {
  TIMTextElem: ({ text }: { text: string }) => text.slice(0, maxPreviewLength),
  TIMCustomElem: () => '[消息]',
  TIMSoundElem: () => '[语音]',
  TIMImageElem: () => '[图片]',
  TIMVideoFileElem: () => '[视频]',
  TIMFileElem: () => '[文件]',
  TIMFaceElem: () => '[表情]',
  TIMRelayElem: () => '[聊天记录]',
  TIMGroupTipElem: groupTipText,
  SystemNotice: ({ operationType, groupProfile }: SystemNoticePayload) =>
    `${systemTexts[operationType] ?? '群系统通知'}：${groupProfile.name || groupProfile.groupID}`,
}

/** A short text for a message, or "[消息]" for types that only newer versions of the app know. */
export const previewOf = ({ type, payload }: MessageElement) => previews[type]?.(payload as never) ?? '[消息]'

/** Converts a message for the conversation list. */
export function lastMessageOf(wire: WireMessage): LastMessage {
  const message = repairElement(wire)
  const { type, payload } = message
  return {
    ID: message.ID,
    type,
    payload,
    messageForShow: message.isRevoked ? '撤回了一条消息' : previewOf(message),
    isRevoked: message.isRevoked,
    recalledBy: message.recalledBy,
    lastTime: message.time,
    lastSequence: message.sequence,
    nick: message.nick,
    fromAccount: message.from,
  }
}
