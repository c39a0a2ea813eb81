import type { ChatExtension } from '../extensions'

/** The beginning of a group. */
export const chat: ChatExtension = {
  cards: {
    group_create: { label: '[群聊创建]', preview: '创建群聊' },
    sentChatHistory: { card: null, preview: '[聊天记录]' },
  },
}
