import { repairElement } from '../../src/chat/client/repairMessages'
import {
  TYPES,
  type CustomMessagePayload,
  type FilePayload,
  type MessageElement,
  type TextPayload,
} from '../../src/chat/client/types'
import { jsonField } from '../../src/app/formatting/values'
import { aboutNotice } from '../../src/chat/noticeKinds'
import { maxSearchedLength } from '../storage/records'
import type { ChatDatabase, MessageRow } from './database'

/** The tabs of the history page; 8 is what only the tab of all messages shows. */
export const kinds = { text: 1, media: 2, file: 3, link: 4, workOrder: 5, approval: 6, other: 8 }

const kindOfNotice = new Map([
  ['workOrder', kinds.workOrder],
  ['approval', kinds.approval],
])

const media = /\.(jpe?g|png|gif|webp|bmp|svg|heic|mp4|mov|m4v|webm|avi)$/i
const webAddress = /https?:\/\/|\bwww\./i

interface Entry {
  kind: number
  /** What people read in it. */
  words: string
}

interface NoticeData {
  type?: unknown
  filePath?: unknown
}

function entryOfNotice(payload: CustomMessagePayload): Entry | undefined {
  const { description, data } = payload
  const notice = jsonField<NoticeData>(data, 'parse') ?? {}
  // Says that a message was pinned: the pins have a tab of their own.
  if (notice.type === 'msgStick') return
  const words = aboutNotice(payload).join(' ')
  if (description !== 'yunPan') return { kind: kindOfNotice.get(description) ?? kinds.other, words }
  return { kind: media.test(String(notice.filePath)) ? kinds.media : kinds.file, words }
}

function entryOf({ type, payload }: Pick<MessageRow, 'type' | 'payload'>): Entry | undefined {
  // Earlier versions took changes that left nothing of a message.
  const { payload: content } = repairElement({ type, payload: JSON.parse(payload) } as MessageElement)
  if (type === TYPES.CUSTOM) return entryOfNotice(content as CustomMessagePayload)
  if (type === TYPES.FILE) return { kind: kinds.other, words: (content as FilePayload).fileName }
  if (type !== TYPES.TEXT) return { kind: kinds.other, words: '' }
  const { text } = content as TextPayload
  return { kind: webAddress.test(text) ? kinds.link : kinds.text, words: text }
}

/** What someone said in a message: a text, an answer or the name of a file. Nothing for a notice. */
export function messageText({ type, payload }: Pick<MessageRow, 'type' | 'payload'>) {
  const content: unknown = JSON.parse(payload)
  if (type === TYPES.TEXT) return (content as TextPayload).text
  if (type === TYPES.FILE) return `[文件] ${(content as FilePayload).fileName}`
  if (type !== TYPES.CUSTOM) return ''
  const notice = content as CustomMessagePayload
  const [said = ''] = aboutNotice(notice)
  if (notice.description === 'reply') return said
  return notice.description === 'yunPan' && said ? `[文件] ${said}` : ''
}

/** Takes a message into the history. Some kinds have no place there, nor has what was recalled. */
export function keepEntry(db: ChatDatabase, row: MessageRow) {
  const { thread, seq, revoked } = row
  const entry = revoked ? undefined : entryOf(row)
  if (!entry) return db.remove('chat_entry', { thread, seq })
  const { kind, words } = entry
  db.insert(
    'chat_entry',
    { thread, seq, kind, words: words.slice(0, maxSearchedLength).toLowerCase() },
    'replace',
  )
}

/** The history follows a message that was changed or recalled. */
export function renewEntry(db: ChatDatabase, row: MessageRow) {
  if (db.get('select 1 from chat_entry where thread = ? and seq = ?', row.thread, row.seq)) keepEntry(db, row)
}
