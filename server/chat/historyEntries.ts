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

/** Values of `msgType`, for the tabs of the history page. `other` has no tab of its own. */
export const historyKinds = { text: 1, media: 2, file: 3, link: 4, workOrder: 5, approval: 6, other: 8 }

const kindOfNotice = new Map([
  ['workOrder', historyKinds.workOrder],
  ['approval', historyKinds.approval],
])

const media = /\.(jpe?g|png|gif|webp|bmp|svg|heic|mp4|mov|m4v|webm|avi)$/i
const webAddress = /https?:\/\/|\bwww\./i

interface Entry {
  kind: number
  words: string
}

interface NoticeData {
  type?: unknown
  filePath?: unknown
}

function entryOfNotice(payload: CustomMessagePayload): Entry | undefined {
  const { description, data } = payload
  const notice = jsonField<NoticeData>(data, 'parse') ?? {}
  // Notices about pinned messages are left out, since pins have their own tab.
  if (notice.type === 'msgStick') return
  const words = aboutNotice(payload).join(' ')
  if (description !== 'yunPan') return { kind: kindOfNotice.get(description) ?? historyKinds.other, words }
  return { kind: media.test(String(notice.filePath)) ? historyKinds.media : historyKinds.file, words }
}

function entryOf({ type, payload }: Pick<MessageRow, 'type' | 'payload'>): Entry | undefined {
  // Earlier versions accepted changes that removed a message's content, so it may be missing.
  const { payload: content } = repairElement({ type, payload: JSON.parse(payload) } as MessageElement)
  if (type === TYPES.CUSTOM) return entryOfNotice(content as CustomMessagePayload)
  if (type === TYPES.FILE) return { kind: historyKinds.other, words: (content as FilePayload).fileName }
  if (type !== TYPES.TEXT) return { kind: historyKinds.other, words: '' }
  const { text } = content as TextPayload
  return { kind: webAddress.test(text) ? historyKinds.link : historyKinds.text, words: text }
}

/** Returns the text of a message or reply, or a file's name. Other messages have no text. */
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

/** Adds or updates a message in the history. Removes messages that aren't shown, such as recalled ones. */
export function saveEntry(db: ChatDatabase, row: MessageRow) {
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

/** Updates a changed or recalled message, if the history contains it. */
export function updateEntry(db: ChatDatabase, row: MessageRow) {
  if (db.get('select 1 from chat_entry where thread = ? and seq = ?', row.thread, row.seq)) saveEntry(db, row)
}
