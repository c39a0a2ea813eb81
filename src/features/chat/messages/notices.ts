import type { Component } from 'vue'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { noticeKind } from '@/chat/noticeKinds'
import { basicCards } from '../cards/basicCards'
import { cards } from '../extensions'
import type { CallRecord } from './callText'

/** Undefined for messages that aren't notices, and for kinds from later versions of the app. */
export const noticeKindOf = (message: ChatMessage) =>
  message.type === TYPES.CUSTOM ? noticeKind(message.payload.description) : undefined

/** Name of a kind of notice, shown instead of a card. Empty if it has none. */
export const noticeLabel = (kind: string) => noticeKind(kind)?.label ?? ''

/** How a notice is shown: as a card, as a call, or as a text. */
export interface NoticeContent {
  card?: Component
  info?: object
  call?: CallRecord
  text?: string
}

type Notice = Pick<ChatMessage<'TIMCustomElem'>, 'payload'> & Partial<Pick<ChatMessage, 'conversationType'>>

/** Removes keys by which Vue recognizes its elements: data from others must never be rendered as an element. */
const parseSafely = (text: string): unknown =>
  JSON.parse(text, (key, value: unknown) => (key.startsWith('__v_') ? undefined : value))

function parseNotice({ payload, conversationType }: Notice): NoticeContent | undefined {
  const { description, data, extension } = payload
  if (data === 'group_create') return { text: '欢迎各位群友' }
  const basic = basicCards.get(data)
  if (basic)
    return { card: basic, info: { headline: description, ...(parseSafely(extension || '{}') as object) } }
  const info = parseSafely(data) as object | null
  if (!info || typeof info !== 'object') throw new Error('The notice has no record')
  const call = info as CallRecord & { businessID?: number; data?: string }
  if (call.businessID === 1 && conversationType !== TYPES.SYSTEM)
    return { call: { ...call, detail: parseSafely(call.data || '{}') as CallRecord['detail'] } }
  const card = cards[description]
  if (card === null) return undefined
  return card ? { card, info } : { text: noticeLabel(description) || '[自定义消息]' }
}

/** Cache: each notice is only parsed once, however often its row is drawn. */
const parsedNotices = new WeakMap<object, { shown?: NoticeContent }>()

/** Returns nothing for notices that are hidden or damaged. */
export function noticeContent(notice: Notice) {
  let entry = parsedNotices.get(notice.payload)
  if (!entry) {
    entry = {}
    parsedNotices.set(notice.payload, entry)
    try {
      entry.shown = parseNotice(notice)
    } catch (error) {
      console.warn('notice', notice.payload.description, error)
    }
  }
  return entry.shown
}

/** Recalled notices may have no content, but their row says that they were recalled. */
export const showsNothing = (message: ChatMessage) =>
  message.type === TYPES.CUSTOM && !message.isRevoked && !noticeContent(message)
