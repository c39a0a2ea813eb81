import type { TopMsgRecord } from '@/api/records/chat'
import { lastMessageOf } from '@/chat/client/messages'
import { TYPES } from '@/chat/client/types'
import { messagePreview } from '@/features/home/conversations/conversationDisplay'
import { pinnedMessage } from './pins'
import { chatFileOf } from '../chatFiles'

/** Content of a pinned message: a file or a text. */
export function pinnedContent(pin: TopMsgRecord) {
  const message = pinnedMessage(pin)
  if (!message) return { text: '' }
  if (message.type === TYPES.TEXT) return { text: message.payload.text }
  const file = chatFileOf(message)
  return file ? { file, text: '置顶文件' } : { text: messagePreview(lastMessageOf(message)) }
}
