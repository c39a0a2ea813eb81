import type { KeptRecord } from '@/api/records/chat'
import type { ConversationTarget } from '@/chat/checkConversation'
import type { ChatClient, ChatMessage } from '@/chat/client/types'
import { retryWhenConnected } from '@/chat/sending'

type Maker = Pick<ChatClient, 'createTextMessage' | 'createCustomMessage'>

/** Texts and notices can be made anew from their record, pictures and other files can't. */
export const canForward = ({ msgBody: [element] }: KeptRecord) =>
  element?.MsgType === 'TIMCustomElem' || (element?.MsgType === 'TIMTextElem' && !!element.MsgContent.Text)

function rebuild(
  client: Maker,
  { msgBody: [{ MsgType, MsgContent }] }: KeptRecord,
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
 * Sends kept messages to several receivers, also later when there is no line now. Yields the receivers that refused
 * some. `forward` can be called again for them: each message is made once, and what was accepted is not sent twice.
 */
export function forwarder(
  client: Maker,
  records: readonly KeptRecord[],
  send: (message: ChatMessage) => Promise<unknown>,
) {
  const waiting = new Map<string, ChatMessage[]>()

  const arrives = (message: ChatMessage) =>
    retryWhenConnected(() => send(message)).then(
      () => true,
      () => false,
    )

  async function reaches(target: ConversationTarget) {
    const key = target.conversationType + target.to
    const messages = waiting.get(key) ?? records.map(record => rebuild(client, record, target))
    const arrived = await Promise.all(messages.map(arrives))
    waiting.set(
      key,
      messages.filter((_, index) => !arrived[index]),
    )
    return !arrived.includes(false)
  }

  return async function forward<Target extends ConversationTarget>(targets: readonly Target[]) {
    const reached = await Promise.all(targets.map(reaches))
    return targets.filter((_, index) => !reached[index])
  }
}
