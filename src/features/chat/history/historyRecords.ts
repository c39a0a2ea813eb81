import type { StoredMessage, StoredMessageContent } from '@/api/records/chat'
import { repairElement } from '@/chat/client/repairMessages'
import { TYPES, type MessageElement } from '@/chat/client/types'

/** A message from the chat history, to show and forward. */
export interface HistoryRecord
  extends
    Pick<StoredMessageContent, 'msgBody'>,
    Pick<StoredMessage, 'id' | 'nickName' | 'avatar' | 'createTime'> {
  elements: MessageElement[]
}

interface StoredElement {
  MsgType: MessageElement['type']
  /** The payload with capitalized field names. Notices use `Desc` for `description` and `Ext` for `extension`. */
  MsgContent: Record<string, unknown>
}

const uncapitalizeKeys = (content: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(content).map(([name, value]) => [name[0].toLowerCase() + name.slice(1), value]),
  )

/** Other clients of the server use different names for the fields of a notice. */
function toNoticePayload(content: Record<string, unknown>) {
  const { data, desc, description, ext } = uncapitalizeKeys(content)
  return { data: String(data), description: String(desc ?? description ?? ''), extension: String(ext ?? '') }
}

function parseElement({ MsgType: type, MsgContent }: StoredElement) {
  if (type !== TYPES.CUSTOM) {
    const element = repairElement({
      type,
      payload: uncapitalizeKeys(MsgContent),
    } as unknown as MessageElement)
    return { element, stored: { MsgType: type, MsgContent } }
  }
  const payload = toNoticePayload(MsgContent)
  const content = { ...MsgContent, Data: JSON.parse(payload.data) as unknown, Desc: payload.description }
  return { element: { type, payload }, stored: { MsgType: type, MsgContent: content } }
}

/** Returns an empty list for an unreadable message. */
export function parseHistoryRecord({ msgBody, ...record }: StoredMessage): HistoryRecord[] {
  try {
    const body = JSON.parse(msgBody) as StoredElement | StoredElement[]
    const parts = [body].flat().map(parseElement)
    return [
      {
        ...record,
        msgBody: parts.map(({ stored }) => stored),
        elements: parts.map(({ element }) => element),
      },
    ]
  } catch (error) {
    console.warn('history', record.id, error)
    return []
  }
}
