import type { KeptMessage, KeptRecord } from '@/api/records/chat'
import { repairElement } from '@/chat/client/repairMessages'
import { TYPES, type MessageElement } from '@/chat/client/types'

/** A message of the history, to show and to pass on. */
export interface HistoryRecord
  extends Pick<KeptRecord, 'msgBody'>, Pick<KeptMessage, 'id' | 'nickName' | 'avatar' | 'createTime'> {
  elements: MessageElement[]
}

interface StoredElement {
  MsgType: MessageElement['type']
  /** The payload with capital initials: `Text`. Notices say `Desc` for `description` and `Ext` for `extension`. */
  MsgContent: Record<string, unknown>
}

const withSmallNames = (content: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(content).map(([name, value]) => [name[0].toLowerCase() + name.slice(1), value]),
  )

/** The names that other clients of the server give to the data and the kind of a notice. */
function noticeOf(content: Record<string, unknown>) {
  const { data, desc, description, ext } = withSmallNames(content)
  return { data: String(data), description: String(desc ?? description ?? ''), extension: String(ext ?? '') }
}

function read({ MsgType: type, MsgContent }: StoredElement) {
  if (type !== TYPES.CUSTOM) {
    const element = repairElement({ type, payload: withSmallNames(MsgContent) } as unknown as MessageElement)
    return { element, stored: { MsgType: type, MsgContent } }
  }
  const payload = noticeOf(MsgContent)
  const content = { ...MsgContent, Data: JSON.parse(payload.data) as unknown, Desc: payload.description }
  return { element: { type, payload }, stored: { MsgType: type, MsgContent: content } }
}

/** One that can't be read is left out. */
export function historyRecords({ msgBody, ...record }: KeptMessage): HistoryRecord[] {
  try {
    const body = JSON.parse(msgBody) as StoredElement | StoredElement[]
    const parts = [body].flat().map(read)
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
