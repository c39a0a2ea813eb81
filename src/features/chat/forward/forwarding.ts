import { watchEffect } from 'vue'
import { copyFile } from '@/api/cloud'
import { toast, hideLoading, showLoading } from '@/app/toasts'
import { imgConf } from '@/app/files/pictures'
import { checkConversation, type ConversationTarget } from '@/chat/checkConversation'
import {
  CODE,
  TYPES,
  type ChatFailure,
  type ChatMessage,
  type MergedMessage,
  type MessageElement,
} from '@/chat/client/types'
import { askClient, chatClient } from '@/chat/currentClient'
import { retryWhenConnected, showOfflineToast } from '@/chat/sending'
import { weChatFileLinks } from '@/components/files/weChatFileLinks'
import { shareToWeChat } from '@/platform/wechat'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import { endSelecting } from '../actions/selection'
import { saveToOwnFiles } from '../actions/weChat'
import { refusalTargets } from '../messages/outgoing'
import type { ChatContext } from '../chatContext'
import { chatFileOf } from '../chatFiles'

/**
 * Copies a file for the chat to which it is forwarded, and returns the message content with the copy, or nothing if
 * that fails. If the message `ID` is recalled, the drive removes the copy.
 */
async function copyChatFile<Element extends MessageElement>(
  element: Element,
  { to, conversationType, GroupName }: ConversationTarget,
  ID: string,
): Promise<Element | undefined> {
  const file = chatFileOf(element)
  if (!file?.fileId || element.type !== TYPES.CUSTOM) return element
  const answer = await copyFile({
    pkid: file.fileId,
    cooperateType: conversationType === TYPES.C2C ? 1 : 2,
    userCode: to,
    groupName: GroupName,
    message: ID,
  })
  if (!answer) return
  const data = JSON.stringify({ ...file, fileId: answer.data.pkid })
  return { ...element, payload: { ...element.payload, data } }
}

/** Returns the error, if any. Forwarded messages cause no push notification, and the company server gets no copy. */
async function sendOrGetError(message: ChatMessage) {
  // After a failure, the message stays selected in this chat, so the other chat needs no retry button.
  refusalTargets.set(message.ID, 'ticked')
  try {
    await retryWhenConnected(() => askClient(client => client.sendMessage(message)))
  } catch (error) {
    console.error('forward', error)
    return error as ChatFailure
  }
}

/**
 * Lets the user choose a chat and sends the messages there. `send` returns the unsent ones, which stay selected for a
 * retry.
 */
async function forward(
  chosen: ChatMessage[],
  chat: ChatContext,
  send: (
    messages: ChatMessage[],
    target: ConversationTarget,
  ) => Promise<{ unsent: ChatMessage[]; errorText?: string }>,
) {
  const target = await checkConversation()
  if (!target) return
  // Messages may have been recalled while the user was choosing.
  const recalled = new Set(chat.messages.loaded.filter(({ isRevoked }) => isRevoked).map(({ ID }) => ID))
  const messages = chosen.filter(({ ID }) => !recalled.has(ID))
  if (!messages.length) return toast('消息已撤回')
  void showLoading('正在转发')
  // When offline, this toast replaces the loading indicator, so that the user can continue.
  const hideOfflineToast = showOfflineToast('网络未连接，恢复后自动发送')
  const { unsent, errorText = '消息转发失败' } = await send(messages, target)
  const failed = new Set(unsent.map(({ ID }) => ID))
  hideOfflineToast()
  await hideLoading()
  if (failed.size) chat.messages.setRowState({ check: false }, ({ ID }) => !failed.has(ID))
  else endSelecting(chat)
  toast(failed.size ? errorText : '消息转发成功')
}

const forwardBatchSize = 50

async function forwardBatch(messages: ChatMessage[], target: ConversationTarget) {
  const { to, conversationType } = target
  const client = await retryWhenConnected(chatClient)
  const newMessages = messages.map(payload => client.createForwardMessage({ to, conversationType, payload }))
  const copies = await Promise.all(newMessages.map(message => copyChatFile(message, target, message.ID)))
  const refusals = await Promise.all(copies.map(message => !message || sendOrGetError(message)))
  return messages.filter((_, index) => refusals[index])
}

/** Forwards each message separately, in their order. */
export const forwardEach = (chosen: ChatMessage[], chat: ChatContext) =>
  forward(chosen, chat, async (messages, target) => {
    // When offline, all batches start at once: waiting messages are stored, and survive the end of the app.
    let stopWatching = () => {}
    const offline = new Promise<void>(resolve => {
      stopWatching = watchEffect(() => useChatStore().isOffline && resolve())
    })
    const batches: Promise<ChatMessage[]>[] = []
    for (let sent = 0; sent < messages.length; sent += forwardBatchSize) {
      batches.push(forwardBatch(messages.slice(sent, sent + forwardBatchSize), target))
      await Promise.race([batches.at(-1), offline])
    }
    stopWatching()
    return { unsent: (await Promise.all(batches)).flat() }
  })

export const forwardOne = (message: ChatMessage, chat: ChatContext) => forwardEach([message], chat)

function historyTitle({ isGroup, conversation }: ChatContext) {
  if (isGroup) return `${conversation?.groupProfile?.name ?? ''}[聊天记录]`
  return `${useSignedIn().user?.nickName}与${conversation?.userProfile?.nick ?? ''}[聊天记录]`
}

/** Forwards the messages merged into one. */
export const forwardAsHistory = (chosen: ChatMessage[], chat: ChatContext) =>
  forward(chosen, chat, async (messages, target) => {
    const { to, conversationType } = target
    const client = await retryWhenConnected(chatClient)
    const history = client.createMergedMessage({
      to,
      conversationType,
      payload: {
        messageList: messages,
        title: historyTitle(chat),
        abstractList: [],
        compatibleText: '需要处理兼容信息',
      },
    })
    const copyAll = async ({ messageBody }: MergedMessage) => {
      const copies = messageBody.map(async each => (await copyChatFile(each, target, history.ID)) ?? each)
      messageBody.splice(0, Infinity, ...(await Promise.all(copies)))
    }
    await Promise.all(history.payload.messageList.map(copyAll))
    const refusal = await sendOrGetError(history)
    const isTooLong = refusal?.code === CODE.TOO_LONG
    return { unsent: refusal ? messages : [], errorText: isTooLong ? refusal.message : undefined }
  })

/** Sends the files of these messages to a WeChat chat, as one card. */
export async function sendToWeChat(messages: ChatMessage[]) {
  const savedFiles = await Promise.all(messages.map(saveToOwnFiles))
  const ids = savedFiles.flatMap(file => file?.pkid ?? [])
  if (!ids.length) return messages.some(chatFileOf) || toast('请选择文件')
  await shareToWeChat({
    title: '文件分享',
    summary: '文件分享列表',
    imageUrl: imgConf.images.file,
    ...weChatFileLinks(ids.join(), 1),
  }).catch(error => console.error('WeChat', error))
}
