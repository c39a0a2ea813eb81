import type { ChatExtension } from '../extensions'

export const chat: ChatExtension = {
  cards: { sentChatHistory: null },
}
