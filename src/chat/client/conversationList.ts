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

/** The user's conversations, kept in memory: the app asks for them after every page change. */
export class ConversationList {
  private readonly held = new Map<string, Conversation & { order: number }>()

  constructor(private readonly onRead: (conversationID: string) => void) {}

  get = (conversationID: string) => this.held.get(conversationID)

  /** A conversation that comes with an event lacks its newest message: that is `message`. */
  put(conversation: WireConversation, message = conversation.lastMessage) {
    const { conversationID, order, unreadCount } = conversation
    const wasRead = this.held.get(conversationID)?.unreadCount === 0
    this.held.set(conversationID, { ...readConversation({ ...conversation, lastMessage: message }), order })
    if (!unreadCount && !wasRead) this.onRead(conversationID)
  }

  /** The newest message of a conversation has changed. */
  renew(message: WireMessage, conversationID: string) {
    const held = this.held.get(conversationID)
    if (held?.lastMessage?.ID === message.ID)
      this.held.set(conversationID, { ...held, lastMessage: lastMessageOf(message) })
  }

  markRead(conversationID: string) {
    const held = this.held.get(conversationID)
    if (held) this.held.set(conversationID, { ...held, unreadCount: 0, groupAtInfoList: [] })
  }

  remove = (conversationID: string) => {
    this.held.delete(conversationID)
    this.onRead(conversationID)
  }
  clear = () => this.held.clear()

  /** Pinned first, then newest. A conversation stays the same record until something in it changes. */
  sorted(): Conversation[] {
    return [...this.held.values()].sort(
      (one, other) => Number(other.isPinned) - Number(one.isPinned) || other.order - one.order,
    )
  }
}
