import { TYPES, type ChatMessage } from '@/chat/client/types'
import { aboutNotice } from '@/chat/noticeKinds'

/** Title for something that is created from a message: its text, or the subject of a notice. */
export function titleOf(message: ChatMessage) {
  if (message.type === TYPES.TEXT) return message.payload.text
  return message.type === TYPES.CUSTOM ? (aboutNotice(message.payload)[0] ?? '') : ''
}
