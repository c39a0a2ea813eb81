import type { Conversation, FriendApplications, MessageElement, MessageFields, Signal } from './types'

/** What travels on the line between our client and our service. */

/** Bytes. The service closes a connection that brings more at once. */
export const maxFrameSize = 4 * 1024 * 1024
const rest = 64 * 1024
/** Characters of what a request says, each of up to three bytes, with room for the rest of the frame. */
export const maxContentLength = Math.floor((maxFrameSize - rest) / 3)
export const maxRequestLength = maxContentLength + rest

/** A message as every member sees it. Each client adds whose side it stands on. */
export type WireMessage = Pick<
  MessageFields,
  | 'ID'
  | 'conversationType'
  | 'from'
  | 'to'
  | 'nick'
  | 'nameCard'
  | 'avatar'
  | 'time'
  | 'sequence'
  | 'random'
  | 'priority'
  | 'isRevoked'
  | 'recalledBy'
  | 'isPeerRead'
  | 'needReadReceipt'
  | 'cloudCustomData'
> &
  MessageElement

export type WireConversation = Omit<Conversation, 'lastMessage'> & {
  lastMessage?: WireMessage
  /** The service's clock at the newest message: it orders the conversations, and says how far one was read. */
  order: number
}

export type WireEvent =
  /** Without its `lastMessage`, which is the message itself. */
  | { event: 'message'; message: WireMessage; conversation: WireConversation }
  | { event: 'changed' | 'read'; messages: WireMessage[] }
  /** By the user, on one of their phones. */
  | { event: 'deleted'; IDs: string[] }
  | { event: 'conversations'; list: WireConversation[] }
  | { event: 'conversationRemoved'; conversationID: string }
  | { event: 'friends' }
  | { event: 'applications'; applications: FriendApplications }
  /** A new one, or one that has ended. */
  | { event: 'signal'; signal: Signal }
  /** The user has changed something, perhaps on another phone: lists and numbers may be old. */
  | { event: 'work' }

/** What a phone missed. With `more` it asks again from `version`. */
export interface MissedEvents {
  version: number
  more: boolean
  /** The service knows nothing of what the phone remembers: start anew. */
  reset: boolean
  messages: WireMessage[]
  /** Recalled or modified. */
  changed: WireMessage[]
  /** Own messages that the other side has read. */
  read: WireMessage[]
  /** The `ID`s of messages that the user has deleted. */
  deleted: string[]
  /** Conversations that left the list. */
  removed: string[]
  applications?: FriendApplications
  /** All that this phone got or sent and whose time has not run out, the ended ones too. */
  signals?: Signal[]
}
