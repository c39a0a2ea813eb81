import { watch } from 'vue'
import { copyFile } from '@/api/cloud'
import { $t, hideLoading, showLoading } from '@/app/notices'
import { imgConf } from '@/app/pictures'
import { checkConversation, type ConversationTarget } from '@/chat/checkConversation'
import { TYPES, type ChatClient, type ChatMessage } from '@/chat/client/types'
import { askClient, chatClient } from '@/chat/current'
import { onceConnected } from '@/chat/sending'
import { weChatPages } from '@/components/files/weChatPages'
import { shareToWeChat } from '@/platform/wechat'
import { useChatStore } from '@/stores/chat'
import { useRootStore } from '@/stores/root'
import { closeCheckMore } from '../actions/selection'
import { keepAsOwn } from '../actions/weChat'
import { returning } from '../messages/outgoing'
import type { OpenChat } from '../openChat'
import { yunPanFile } from '../yunPan'

/**
 * Gives the chat that a file goes to a copy of its own. Yields the message with that copy; the message that
 * is forwarded keeps its file. Nothing when the file can't be copied.
 */
async function copyYunPanFile(message: ChatMessage, { to, conversationType, GroupName }: ConversationTarget) {
  const file = yunPanFile(message)
  if (!file?.fileId || message.type !== TYPES.CUSTOM) return message
  const answer = await copyFile({
    pkid: file.fileId,
    cooperateType: conversationType === TYPES.C2C ? 1 : 2,
    userCode: to,
    groupName: GroupName,
  })
  if (!answer) return
  const data = JSON.stringify({ ...file, fileId: answer.data.pkid })
  return { ...message, payload: { ...message.payload, data } }
}

/** The company server keeps no copy of what is forwarded, and sends no push notice. */
async function arrives(make: (client: ChatClient) => ChatMessage) {
  let message: ChatMessage | undefined
  try {
    await onceConnected(async () => {
      const made = (message ??= make(await chatClient()))
      // It stays ticked here, so the other chat needs no button to try again.
      returning.add(made.ID)
      await askClient(client => client.sendMessage(made))
    })
    return true
  } catch (error) {
    console.error('forward', error)
    return false
  }
}

/**
 * Lets the user pick a chat, and has the messages sent there. `send` yields those that did not arrive: only they
 * stay ticked for another try.
 */
async function forward(chat: OpenChat, send: (target: ConversationTarget) => Promise<ChatMessage[]>) {
  const target = await checkConversation()
  if (!target) return
  void showLoading('正在转发')
  const { token } = useRootStore()
  // The notice takes the place of the loading indicator: the user goes on meanwhile.
  const end = watch(
    // With the session the forwarding ends too.
    () => useRootStore().token === token && useChatStore().isOffline,
    isOffline => isOffline && $t('网络未连接，恢复后自动发送'),
    { immediate: true },
  )
  const failed = new Set((await send(target)).map(({ ID }) => ID))
  end()
  await hideLoading()
  if (failed.size) chat.messages.setMarks({ check: false }, ({ ID }) => !failed.has(ID))
  else closeCheckMore(chat)
  $t(failed.size ? '消息转发失败' : '消息转发成功')
}

/** So many messages are on their way at once. */
const atOnce = 50

async function sendSome(messages: ChatMessage[], target: ConversationTarget) {
  const copies = await Promise.all(messages.map(message => copyYunPanFile(message, target)))
  const { to, conversationType } = target
  const arrived = await Promise.all(
    copies.map(
      payload => payload && arrives(client => client.createForwardMessage({ to, conversationType, payload })),
    ),
  )
  return messages.filter((_, index) => !arrived[index])
}

/** One message after the other, in their order. */
export const sendSingle = (messages: ChatMessage[], chat: OpenChat) =>
  forward(chat, async target => {
    const failed: ChatMessage[] = []
    for (let sent = 0; sent < messages.length; sent += atOnce)
      failed.push(...(await sendSome(messages.slice(sent, sent + atOnce), target)))
    return failed
  })

export const sendSingItem = (message: ChatMessage, chat: OpenChat) => sendSingle([message], chat)

function titleOf({ isGroup, conversation }: OpenChat) {
  if (isGroup) return `${conversation?.groupProfile?.name ?? ''}[聊天记录]`
  return `${useRootStore().user?.nickName}与${conversation?.userProfile?.nick ?? ''}[聊天记录]`
}

/** All of them as one history. */
export const sendAll = (messages: ChatMessage[], chat: OpenChat) =>
  forward(chat, async target => {
    const copies = await Promise.all(
      messages.map(async message => (await copyYunPanFile(message, target)) ?? message),
    )
    const { to, conversationType } = target
    const payload = {
      messageList: copies,
      title: titleOf(chat),
      abstractList: [],
      compatibleText: '需要处理兼容信息',
    }
    const arrived = await arrives(client => client.createMergedMessage({ to, conversationType, payload }))
    return arrived ? [] : messages
  })

/** Sends the files among them into a chat of WeChat, as one card. */
export async function sendWeixin(messages: ChatMessage[]) {
  const kept = await Promise.all(messages.map(keepAsOwn))
  const ids = kept.flatMap(file => file?.pkid ?? [])
  if (!ids.length) return messages.some(yunPanFile) || $t('请选择文件')
  await shareToWeChat({
    title: '文件分享',
    summary: '文件分享列表',
    imageUrl: imgConf.images.file,
    ...weChatPages(ids.join(), 1),
  }).catch(error => console.error('WeChat', error))
}
