import { TYPES } from '@/chat/client/types'
import type { ChatExtension } from '../extensions'
import TextMessage from './TextMessage.vue'

export const chat: ChatExtension = {
  messages: { [TYPES.TEXT]: TextMessage },
}
