import type { ChatExtension } from '@/features/chat/extensions'
import EmphasisList from './EmphasisList.vue'
import { createImport } from './keyItems'

/** A message can be kept as something important, and what is not finished stands beside the chat. */
export const chat: ChatExtension = {
  tabs: { emphasis: EmphasisList },
  actions: [{ key: 'import', name: '重点', order: 12, run: createImport }],
}
