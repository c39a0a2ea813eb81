import { watch } from 'vue'
import { toAddFriend } from '@/api/people'
import { toast, sysToast } from '@/app/toasts'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import {
  CODE,
  TYPES,
  type ChatFailure,
  type ChatMessage,
  type ConversationType,
  type CustomMessagePayload,
} from './client/types'
import { askClient, chatClient } from './currentClient'
import { sendPushNotice } from './sendPushNotice'
import { sendServerCopy } from './serverCopies'
import { serverCopyOf, type CopiedEvent, type CopiedEvents } from './serverCopy'

/** Tells the company server of something that happened in the chat. */
export const syncIMInfo = <Kind extends CopiedEvent = 'messageCallback'>(
  source: CopiedEvents[Kind],
  kind?: Kind,
) => void sendServerCopy(serverCopyOf(source, kind))

/**
 * Sends a message as features do: the company server keeps a copy, and the receivers' phones get a notice.
 * Before the login it waits.
 */
export async function sendToChat<Message extends ChatMessage>(message: Message) {
  const { client, answer } = await askClient(async client => ({
    client,
    answer: await client.sendMessage(message),
  }))
  syncIMInfo(answer.data.message)
  void sendPushNotice(client, answer.data.message)
  return answer
}

/**
 * Sends something now or, without a line, as soon as there is one again. Once its user has signed out it never
 * settles: nothing goes out in the name of the next one.
 */
export async function retryWhenConnected<Result>(send: () => Promise<Result>): Promise<Result> {
  const user = useSignedIn().user?.userCode
  for (;;)
    try {
      return await send()
    } catch (failure) {
      if (useSignedIn().user?.userCode !== user) return new Promise(() => {})
      if ((failure as ChatFailure).code !== CODE.NO_LINE) throw failure
    }
}

/** Says so as soon as something waits for a line, until the function that it gives is called. */
export function showOfflineToast(text: string) {
  const { token } = useSignedIn()
  return watch(
    // With the session ends what waits.
    () => useSignedIn().token === token && useChatStore().isOffline,
    isOffline => isOffline && toast(text),
    { immediate: true },
  )
}

export function showSendFailure(failure: unknown) {
  const { code, message } = failure as ChatFailure
  if (code === CODE.UNKNOWN_RECEIVER) void sysToast('该人员未启用聊天功能，请联系管理员')
  else void sysToast(code === CODE.NO_FILE || code === CODE.TOO_LONG ? message : '消息发送失败')
}

/** Sends a business notice and tells the user when that failed. */
export async function sendNotice(
  to: string,
  conversationType: ConversationType,
  payload: CustomMessagePayload,
  onSuccess?: (message: ChatMessage) => void,
  onFailure?: (failure: ChatFailure) => void,
) {
  let sent: ChatMessage
  try {
    const client = await chatClient()
    const notice = client.createCustomMessage({ to, conversationType, payload, needReadReceipt: true })
    sent = (await sendToChat(notice)).data.message
  } catch (error) {
    showSendFailure(error)
    return onFailure?.(error as ChatFailure)
  }
  onSuccess?.(sent)
}

/** Of some people those who are no friends of the user. */
export async function findNonFriends(ids: string[]) {
  const client = await chatClient()
  const { data } = await client.checkFriend({ userIDList: ids, type: TYPES.SNS_CHECK_TYPE_BOTH })
  return data.successUserIDList
    .filter(({ relation }) => relation !== TYPES.SNS_TYPE_BOTH_WAY)
    .map(({ userID }) => userID)
}

/**
 * Has the company server record the friendships that are missing before a conversation begins.
 * A failed check rejects; `notify` shows it.
 */
export async function ensureFriends(ids: string[], notify?: (text: string) => void) {
  try {
    const missing = await findNonFriends(ids.filter(Boolean))
    if (missing.length) await toAddFriend(missing)
  } catch (error) {
    notify?.((error as ChatFailure).message)
    throw error
  }
}
