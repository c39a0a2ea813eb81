import { appToast } from '@/api/chat'
import { pushAlias } from '@/api/records/push'
import { isPictureName, isVideoName } from '@/app/files/fileNames'
import { useSignedIn } from '@/stores/signedIn'
import { TYPES, type ChatClient, type ChatMessage } from './client/types'
import { noticeKind } from './noticeKinds'

const texts: { [Type in ChatMessage['type']]?: string } = {
  [TYPES.IMAGE]: '发来了一张图片',
  [TYPES.FILE]: '发来了一份文件',
  [TYPES.GROUP_TIP]: '群聊提示消息',
  [TYPES.VIDEO]: '发来了一条视频',
}

function fileText(data: string) {
  const { filePath } = JSON.parse(data) as { filePath?: string }
  return texts[isPictureName(filePath) ? TYPES.IMAGE : isVideoName(filePath) ? TYPES.VIDEO : TYPES.FILE]
}

function textOf({ type, payload }: ChatMessage) {
  if (type === TYPES.TEXT) return payload.text
  if (type !== TYPES.CUSTOM) return texts[type]
  const { description, data } = payload
  return description === 'yunPan' ? fileText(data) : noticeKind(description)?.userPushText
}

/** In groups, only this many members get a push notification. */
const maxReceivers = 100

export async function pushNoticeRequest(client: ChatClient, message: ChatMessage) {
  const { ID, conversationType, to, from, nick } = message
  let text = textOf(message) || '发来了一条消息'
  let receivers = [to]
  let msgTitle = nick
  if (conversationType === TYPES.GROUP) {
    const members = await client.getGroupMemberList({ groupID: to, count: maxReceivers })
    const { group } = (await client.getGroup(to)).data
    receivers = members.data.memberList
      .map(({ userID }) => userID)
      .filter(userID => userID !== useSignedIn().user?.userCode)
    msgTitle = `${group.name}群聊`
    text = `${nick}：${text}`
  }
  return {
    alias: receivers.map(pushAlias),
    extras: JSON.stringify({ conversationType, to, from }),
    msgContent: '',
    msgTitle,
    notificationTitle: text,
    // Phones remove the notice if the message is recalled.
    messageID: ID,
  }
}

/** Notifies the receivers of a message. Does nothing if a group's members can't be loaded. */
export async function sendPushNotice(client: ChatClient, message: ChatMessage) {
  const notice = await pushNoticeRequest(client, message).catch(() => undefined)
  if (notice) await appToast(notice)
}
