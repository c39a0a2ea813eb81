import type { TopMsgRecord } from '@/api/records/chat'
import { lastMessageOf } from '@/chat/client/messages'
import { TYPES } from '@/chat/client/types'
import { previewOfMessage } from '@/features/home/conversations/conversationLook'
import { pinnedMessage } from './pins'
import { yunPanFile } from '../yunPan'

/** What is pinned: a file, or words. */
export function pinnedContent(pin: TopMsgRecord) {
  const message = pinnedMessage(pin)
  if (!message) return { text: '' }
  if (message.type === TYPES.TEXT) return { text: message.payload.text }
  const file = yunPanFile(message)
  return file ? { file, text: '置顶文件' } : { text: previewOfMessage(lastMessageOf(message)) }
}
