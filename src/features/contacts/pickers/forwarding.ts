import type { ConversationTarget } from '@/chat/checkConversation'
import type { ChatClient, ChatMessage } from '@/chat/client/types'

/** A message as the company server keeps it. Only its first element is sent on. */
export interface KeptRecord {
  msgBody: { MsgType: string; MsgContent: { Text?: string; Data?: unknown; Desc?: string } }[]
}

type Maker = Pick<ChatClient, 'createTextMessage' | 'createCustomMessage'>

/** The kept message anew for another receiver; nothing for kinds that can't be rebuilt from their record. */
export function rebuild(
  client: Maker,
  record: KeptRecord,
  target: ConversationTarget,
): ChatMessage | undefined {
  const [{ MsgType, MsgContent } = { MsgType: '', MsgContent: {} }] = record.msgBody
  const receiver = { to: target.to, conversationType: target.conversationType }
  if (MsgType === 'TIMTextElem' && MsgContent.Text)
    return client.createTextMessage({ ...receiver, payload: { text: MsgContent.Text } })
  if (MsgType === 'TIMCustomElem')
    return client.createCustomMessage({
      ...receiver,
      needReadReceipt: true,
      payload: { data: JSON.stringify(MsgContent.Data), description: MsgContent.Desc ?? '', extension: '' },
    })
}

/**
 * Sends kept messages to several receivers. `forward` can be called again after a failure: what was
 * accepted is not sent twice.
 */
export function forwarder(client: Maker, send: (message: ChatMessage) => Promise<unknown>) {
  const accepted = new Set<string>()
  const arrives = (message: ChatMessage) =>
    send(message).then(
      () => true,
      () => false,
    )

  return async function forward(records: readonly KeptRecord[], targets: readonly ConversationTarget[]) {
    let sent = 0
    let refused = 0
    let leftOut = 0
    for (const target of targets)
      for (const [index, record] of records.entries()) {
        const key = `${target.conversationType}${target.to}/${index}`
        const message = rebuild(client, record, target)
        if (!message) leftOut++
        else if (accepted.has(key) || (await arrives(message))) {
          accepted.add(key)
          sent++
        } else refused++
      }
    return { sent, refused, leftOut }
  }
}
