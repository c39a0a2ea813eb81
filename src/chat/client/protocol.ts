import type { Conversation, FriendApplications, MessageElement, MessageFields, Signal } from './types'

/** The protocol between the chat client and the company's service. */

/** In bytes. The service closes a connection that sends a larger frame. */
export const maxFrameSize = 4 * 1024 * 1024
const frameOverhead = 64 * 1024
/** Maximum length of a request's data, in characters of up to three bytes. */
export const maxContentLength = Math.floor((maxFrameSize - frameOverhead) / 3)
export const maxRequestLength = maxContentLength + frameOverhead

/** A message as the service sends it. The client adds the fields that depend on the user. */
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
  /** Version number of the newest message, for sorting and for `markRead`. */
  order: number
}

export type WireEvent =
  /** `conversation` has no `lastMessage`, since that is `message`. */
  | { event: 'message'; message: WireMessage; conversation: WireConversation }
  | { event: 'changed' | 'read'; messages: WireMessage[] }
  /** Deleted by the user, maybe on another phone. */
  | { event: 'deleted'; IDs: string[] }
  | { event: 'conversations'; list: WireConversation[] }
  | { event: 'conversationRemoved'; conversationID: string }
  | { event: 'friends' }
  | { event: 'applications'; applications: FriendApplications }
  | { event: 'signal'; signal: Signal }
  /** The user has changed data on another phone: lists and counts may be outdated. */
  | { event: 'work' }

/** Changes that a phone has missed. If there are `more`, it asks again from `version`. */
export interface MissedEvents {
  version: number
  more: boolean
  /** The service has been reset or restored: the phone has to reload everything. */
  reset: boolean
  messages: WireMessage[]
  /** Recalled or modified. */
  changed: WireMessage[]
  /** The user's messages that the other side has read. */
  read: WireMessage[]
  /** `ID`s of the messages that the user has deleted. */
  deleted: string[]
  /** Conversations that were removed from the list. */
  removed: string[]
  applications?: FriendApplications
  /** All signals from and to this phone that have not expired, also those that were ended. */
  signals?: Signal[]
}
