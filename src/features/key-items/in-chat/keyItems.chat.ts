import type { ChatExtension } from '@/features/chat/extensions'
import UnfinishedKeyItems from './UnfinishedKeyItems.vue'
import { keepAsKeyItem } from './keepAsKeyItem'

/** Adds a message action that creates key items, and a tab with the unfinished ones. */
export const chat: ChatExtension = {
  tabs: { emphasis: UnfinishedKeyItems },
  actions: [{ key: 'import', name: '重点', order: 12, run: keepAsKeyItem }],
}
