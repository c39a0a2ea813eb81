import type { Component } from 'vue'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { noticeKind } from '@/chat/noticeKinds'
import { basicCards } from '../cards/basic'
import { cards } from '../extensions'
import type { CallRecord } from './calls'

/** What is known of the kind of a business notice. Nothing for a kind from a later version, or another message. */
export const noticeKindOf = (message: ChatMessage) =>
  message.type === TYPES.CUSTOM ? noticeKind(message.payload.description) : undefined

/** What a notice is called where it has no card. Nothing for a kind without a name. */
export const noticeLabel = (kind: string) => noticeKind(kind)?.label ?? ''

/** A notice as it is shown: by a card, as a call, or by a line of text. */
export interface ShownNotice {
  card?: Component
  info?: object
  call?: CallRecord
  text?: string
}

type Notice = Pick<ChatMessage<'TIMCustomElem'>, 'payload'> & Partial<Pick<ChatMessage, 'conversationType'>>

/** What others have written must never pass for a piece of the page: Vue marks those with such a key. */
const parse = (text: string): unknown =>
  JSON.parse(text, (key, value: unknown) => (key.startsWith('__v_') ? undefined : value))

function read({ payload, conversationType }: Notice): ShownNotice | undefined {
  const { description, data, extension } = payload
  if (data === 'group_create') return { text: '欢迎各位群友' }
  const basic = basicCards.get(data)
  if (basic) return { card: basic, info: { headline: description, ...(parse(extension || '{}') as object) } }
  const info = parse(data) as object | null
  if (!info || typeof info !== 'object') throw new Error('The notice has no record')
  const call = info as CallRecord & { businessID?: number; data?: string }
  if (call.businessID === 1 && conversationType !== TYPES.SYSTEM)
    return { call: { ...call, detail: parse(call.data || '{}') as CallRecord['detail'] } }
  const card = cards[description]
  if (card === null) return undefined
  return card ? { card, info } : { text: noticeLabel(description) || '[自定义消息]' }
}

/** Each is read once, however often its row is drawn. */
const known = new WeakMap<object, { shown?: ShownNotice }>()

/** What a notice shows. A damaged one shows nothing. */
export function shownNotice(notice: Notice) {
  let entry = known.get(notice.payload)
  if (!entry) {
    entry = {}
    known.set(notice.payload, entry)
    try {
      entry.shown = read(notice)
    } catch (error) {
      console.warn('notice', notice.payload.description, error)
    }
  }
  return entry.shown
}

/** What was recalled has lost its content, and says so. */
export const showsNothing = (message: ChatMessage) =>
  message.type === TYPES.CUSTOM && !message.isRevoked && !shownNotice(message)
