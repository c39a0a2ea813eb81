import type { ChatExtension } from '../extensions'

/** The beginning of a group. */
export const chat: ChatExtension = {
  cards: {
    reply: { label: '[消息回复]' },
    group_create: { label: '[群聊创建]' },
    sentChatHistory: { card: null },
  },
}
