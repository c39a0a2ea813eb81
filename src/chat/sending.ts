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

/** Reports a chat event to the company server. */
export const syncIMInfo = <Kind extends CopiedEvent = 'messageCallback'>(
  source: CopiedEvents[Kind],
  kind?: Kind,
) => void sendServerCopy(serverCopyOf(source, kind))

/** Sends a message, a copy for the company server, and push notices to the receivers. Waits for the login. */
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
 * Repeats `send` while it fails for lack of a connection. Never resolves if the user has signed out in the meantime,
 * so that nothing is sent in the name of the next user.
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

/** Shows a toast if the phone is offline, now or later, until the returned function is called. */
export function showOfflineToast(text: string) {
  const { token } = useSignedIn()
  return watch(
    // Only during this session: pending requests end with the session.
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

/** Sends a notice from the user. Shows a toast if that fails. */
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

export async function findNonFriends(ids: string[]) {
  const client = await chatClient()
  const { data } = await client.checkFriend({ userIDList: ids, type: TYPES.SNS_CHECK_TYPE_BOTH })
  return data.successUserIDList
    .filter(({ relation }) => relation !== TYPES.SNS_TYPE_BOTH_WAY)
    .map(({ userID }) => userID)
}

/**
 * Creates missing friendships before a conversation begins. If the check fails, `notify` gets the error message, and
 * the promise is rejected.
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
