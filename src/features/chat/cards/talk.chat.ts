import type { ChatExtension } from '../extensions'

/** The beginning of a group. */
export const chat: ChatExtension = {
  cards: {
    group_create: { label: '[群聊创建]' },
    sentChatHistory: { card: null },
  },
}
