import type { ChatExtension } from '@/features/chat/extensions'
import UnfinishedKeyItems from './UnfinishedKeyItems.vue'
import { keepAsKeyItem } from './keyItems'

/** A message can be kept as something important, and what is not finished stands beside the chat. */
export const chat: ChatExtension = {
  tabs: { emphasis: UnfinishedKeyItems },
  actions: [{ key: 'import', name: '重点', order: 12, run: keepAsKeyItem }],
}
