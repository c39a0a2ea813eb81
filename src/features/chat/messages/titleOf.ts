import { TYPES, type ChatMessage } from '@/chat/client/types'
import { aboutNotice } from '@/chat/noticeKinds'

/** With what something begins that is made of a message: its text, or what a notice is about. */
export function titleOf(message: ChatMessage) {
  if (message.type === TYPES.TEXT) return message.payload.text
  return message.type === TYPES.CUSTOM ? (aboutNotice(message.payload)[0] ?? '') : ''
}
