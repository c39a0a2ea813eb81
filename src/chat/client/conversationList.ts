import { completeAddress, lastMessageOf } from './messages'
import type { WireConversation, WireMessage } from './protocol'
import type { Conversation } from './types'

export function readConversation({ lastMessage, ...conversation }: WireConversation): Conversation {
  const { userProfile } = conversation
  return {
    ...conversation,
    userProfile: userProfile && { ...userProfile, avatar: completeAddress(userProfile.avatar) },
    lastMessage: lastMessage && lastMessageOf(lastMessage),
  }
}

/** Conversations in memory, since the app reads them after most page changes. */
export class ConversationList {
  private readonly conversations = new Map<string, Conversation & { order: number }>()

  constructor(private readonly onRead: (conversationID: string) => void) {}

  get = (conversationID: string) => this.conversations.get(conversationID)

  /** `message` is the newest message, for conversations that come without `lastMessage`. */
  put(conversation: WireConversation, message = conversation.lastMessage) {
    const { conversationID, order, unreadCount } = conversation
    const wasRead = this.conversations.get(conversationID)?.unreadCount === 0
    this.conversations.set(conversationID, {
      ...readConversation({ ...conversation, lastMessage: message }),
      order,
    })
    if (!unreadCount && !wasRead) this.onRead(conversationID)
  }

  /** Called when a message was changed. Updates the conversation if this is its newest message. */
  updateLastMessage(message: WireMessage, conversationID: string) {
    const existing = this.conversations.get(conversationID)
    if (existing?.lastMessage?.ID === message.ID)
      this.conversations.set(conversationID, { ...existing, lastMessage: lastMessageOf(message) })
  }

  /** Returns a function that restores the conversation, unless it has changed since. */
  markRead(conversationID: string) {
    const existing = this.conversations.get(conversationID)
    if (!existing) return () => {}
    const read = { ...existing, unreadCount: 0, groupAtInfoList: [] }
    this.conversations.set(conversationID, read)
    return () => {
      if (this.conversations.get(conversationID) === read) this.conversations.set(conversationID, existing)
    }
  }

  remove = (conversationID: string) => {
    this.conversations.delete(conversationID)
    this.onRead(conversationID)
  }
  clear = () => this.conversations.clear()

  /** Pinned conversations first, then the newest. Unchanged conversations stay the same objects. */
  sorted(): Conversation[] {
    return [...this.conversations.values()].sort(
      (one, other) => Number(other.isPinned) - Number(one.isPinned) || other.order - one.order,
    )
  }
}
