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
import { endChoosing } from '../actions/selection'
import { keepAsOwn } from '../actions/weChat'
import { returning } from '../messages/outgoing'
import type { ChatContext } from '../chatContext'
import { yunPanFile } from '../yunPan'

/**
 * Gives the chat that a file goes to a copy of its own, which goes with the message `ID` when that is recalled.
 * Yields the content with that copy; the message that is forwarded keeps its file. Nothing when the file can't be
 * copied.
 */
async function copyYunPanFile<Element extends MessageElement>(
  element: Element,
  { to, conversationType, GroupName }: ConversationTarget,
  ID: string,
): Promise<Element | undefined> {
  const file = yunPanFile(element)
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

/**
 * Sends it, and yields what has refused it. The company server keeps no copy of what is forwarded, and sends no push
 * notice.
 */
async function refusalOf(message: ChatMessage) {
  // It stays ticked here, so the other chat needs no button to try again. Only the end of the app leaves it there.
  returning.set(message.ID, 'ticked')
  try {
    await retryWhenConnected(() => askClient(client => client.sendMessage(message)))
  } catch (error) {
    console.error('forward', error)
    return error as ChatFailure
  }
}

/**
 * Lets the user pick a chat, and has the messages sent there. `send` yields those that did not arrive: only they
 * stay ticked for another try.
 */
async function forward(
  chosen: ChatMessage[],
  chat: ChatContext,
  send: (
    messages: ChatMessage[],
    target: ConversationTarget,
  ) => Promise<{ missed: ChatMessage[]; why?: string }>,
) {
  const target = await checkConversation()
  if (!target) return
  // Somebody may have taken them back while the user was choosing.
  const recalled = new Set(chat.messages.held.filter(({ isRevoked }) => isRevoked).map(({ ID }) => ID))
  const messages = chosen.filter(({ ID }) => !recalled.has(ID))
  if (!messages.length) return toast('消息已撤回')
  void showLoading('正在转发')
  // The notice takes the place of the loading indicator: the user goes on meanwhile.
  const end = showOfflineToast('网络未连接，恢复后自动发送')
  const { missed, why = '消息转发失败' } = await send(messages, target)
  const failed = new Set(missed.map(({ ID }) => ID))
  end()
  await hideLoading()
  if (failed.size) chat.messages.setMarks({ check: false }, ({ ID }) => !failed.has(ID))
  else endChoosing(chat)
  toast(failed.size ? why : '消息转发成功')
}

/** So many messages are on their way at once. */
const atOnce = 50

async function sendSome(messages: ChatMessage[], target: ConversationTarget) {
  const { to, conversationType } = target
  const client = await retryWhenConnected(chatClient)
  const made = messages.map(payload => client.createForwardMessage({ to, conversationType, payload }))
  const copies = await Promise.all(made.map(message => copyYunPanFile(message, target, message.ID)))
  const refusals = await Promise.all(copies.map(message => !message || refusalOf(message)))
  return messages.filter((_, index) => refusals[index])
}

/** One message after the other, in their order. */
export const forwardEach = (chosen: ChatMessage[], chat: ChatContext) =>
  forward(chosen, chat, async (messages, target) => {
    // Without a line all of them wait at once: what waits outlives the end of the app.
    let unfollow = () => {}
    const offline = new Promise<void>(resolve => {
      unfollow = watchEffect(() => useChatStore().isOffline && resolve())
    })
    const runs: Promise<ChatMessage[]>[] = []
    for (let sent = 0; sent < messages.length; sent += atOnce) {
      runs.push(sendSome(messages.slice(sent, sent + atOnce), target))
      await Promise.race([runs.at(-1), offline])
    }
    unfollow()
    return { missed: (await Promise.all(runs)).flat() }
  })

export const forwardOne = (message: ChatMessage, chat: ChatContext) => forwardEach([message], chat)

function titleOf({ isGroup, conversation }: ChatContext) {
  if (isGroup) return `${conversation?.groupProfile?.name ?? ''}[聊天记录]`
  return `${useSignedIn().user?.nickName}与${conversation?.userProfile?.nick ?? ''}[聊天记录]`
}

/** All of them as one history. */
export const sendAll = (chosen: ChatMessage[], chat: ChatContext) =>
  forward(chosen, chat, async (messages, target) => {
    const { to, conversationType } = target
    const client = await retryWhenConnected(chatClient)
    const history = client.createMergedMessage({
      to,
      conversationType,
      payload: {
        messageList: messages,
        title: titleOf(chat),
        abstractList: [],
        compatibleText: '需要处理兼容信息',
      },
    })
    const copyAll = async ({ messageBody }: MergedMessage) => {
      const copies = messageBody.map(async each => (await copyYunPanFile(each, target, history.ID)) ?? each)
      messageBody.splice(0, Infinity, ...(await Promise.all(copies)))
    }
    await Promise.all(history.payload.messageList.map(copyAll))
    const refusal = await refusalOf(history)
    const isTooLong = refusal?.code === CODE.TOO_LONG
    return { missed: refusal ? messages : [], why: isTooLong ? refusal.message : undefined }
  })

/** Sends the files among them into a chat of WeChat, as one card. */
export async function sendToWeChat(messages: ChatMessage[]) {
  const kept = await Promise.all(messages.map(keepAsOwn))
  const ids = kept.flatMap(file => file?.pkid ?? [])
  if (!ids.length) return messages.some(yunPanFile) || toast('请选择文件')
  await shareToWeChat({
    title: '文件分享',
    summary: '文件分享列表',
    imageUrl: imgConf.images.file,
    ...weChatFileLinks(ids.join(), 1),
  }).catch(error => console.error('WeChat', error))
}
