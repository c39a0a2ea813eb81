import type { StoredMessageContent } from '@/api/records/chat'
import type { ConversationTarget } from '@/chat/checkConversation'
import type { ChatClient, ChatMessage } from '@/chat/client/types'
import { retryWhenConnected } from '@/chat/sending'

type MessageFactory = Pick<ChatClient, 'createTextMessage' | 'createCustomMessage'>

/** Texts and custom messages, such as notices, can be created again from their record, others can't. */
export const canForward = ({ msgBody: [element] }: StoredMessageContent) =>
  element?.MsgType === 'TIMCustomElem' || (element?.MsgType === 'TIMTextElem' && !!element.MsgContent.Text)

function rebuild(
  client: MessageFactory,
  { msgBody: [{ MsgType, MsgContent }] }: StoredMessageContent,
  { to, conversationType }: ConversationTarget,
): ChatMessage {
  if (MsgType === 'TIMTextElem')
    return client.createTextMessage({ to, conversationType, payload: { text: MsgContent.Text! } })
  return client.createCustomMessage({
    to,
    conversationType,
    needReadReceipt: true,
    payload: { data: JSON.stringify(MsgContent.Data), description: MsgContent.Desc ?? '', extension: '' },
  })
}

/**
 * Returns a function that sends stored messages to several receivers and, when offline, waits for a connection. It
 * returns the receivers who missed a message. Called again for them, it only sends what is missing.
 */
export function createForwarder(
  client: MessageFactory,
  records: readonly StoredMessageContent[],
  send: (message: ChatMessage) => Promise<unknown>,
) {
  const unsentMessages = new Map<string, ChatMessage[]>()

  const trySend = (message: ChatMessage) =>
    retryWhenConnected(() => send(message)).then(
      () => true,
      () => false,
    )

  async function sendAllTo(target: ConversationTarget) {
    const key = target.conversationType + target.to
    const messages = unsentMessages.get(key) ?? records.map(record => rebuild(client, record, target))
    const arrived = await Promise.all(messages.map(trySend))
    unsentMessages.set(
      key,
      messages.filter((_, index) => !arrived[index]),
    )
    return !arrived.includes(false)
  }

  return async function forward<Target extends ConversationTarget>(targets: readonly Target[]) {
    const reached = await Promise.all(targets.map(sendAllTo))
    return targets.filter((_, index) => !reached[index])
  }
}
