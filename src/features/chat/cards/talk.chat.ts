import type { ChatExtension } from '../extensions'

/** What people do with messages, and the beginning of a group. */
export const chat: ChatExtension = {
  cards: {
    reply: { label: '[消息回复]' },
    customMsgZ: { label: '[消息置顶]', isFixed: true },
    group_create: { label: '[群聊创建]' },
    sentChatHistory: { card: null },
  },
}
