import type { ChatExtension } from '../extensions'

/** The beginning of a group. */
export const chat: ChatExtension = {
  cards: { sentChatHistory: null },
}
