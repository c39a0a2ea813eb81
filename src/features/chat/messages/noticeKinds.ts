import { TYPES, type ChatMessage } from '@/chat/client/types'
import { cards, type NoticeKind } from '../extensions'

/** What is known of the kind of a business notice. Nothing for a kind from a later version, or another message. */
export const noticeKind = (message: ChatMessage): NoticeKind | undefined =>
  message.type === TYPES.CUSTOM ? cards[message.payload.description] : undefined

/** What a notice is called where it has no card. Nothing for a kind without a name. */
export const isTypeMsg = (kind: string) => cards[kind]?.label ?? ''
