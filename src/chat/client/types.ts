import type {
  ChatMessage,
  Conversation,
  ConversationType,
  CustomMessagePayload,
  Friend,
  FriendApplications,
  FriendGroup,
  Group,
  GroupMember,
  GroupProfile,
  MergedHistoryPayload,
  RemindType,
  UserProfile,
  TYPES,
} from '@/api/records/conversations'
import type { Recording } from '@/platform/recorder'

/** The interface between the app and a chat service. To use another service, implement this and change `index.ts`. */

export * from '@/api/records/conversations'

export const EVENT = {
  /** The client is logged in. Not repeated after reconnecting. */
  SDK_READY: 'ready',
  SDK_NOT_READY: 'notReady',
  /** The service refuses the account after a reconnect. The client stays offline until `login` is called. */
  KICKED_OUT: 'kickedOut',
  /** The signature has expired. The client stays offline until `login` is called with a new one. */
  SIGNATURE_EXPIRED: 'signatureExpired',
  ERROR: 'error',
  NET_STATE_CHANGE: 'netStateChange',
  /** The service was reset or restored: open lists should reload from the start. */
  SDK_RELOAD: 'reload',
  CONVERSATION_LIST_UPDATED: 'conversationListUpdated',
  /** A conversation has no unread messages any more. They may have been read on another device. */
  CONVERSATION_READ: 'conversationRead',
  FRIEND_LIST_UPDATED: 'friendListUpdated',
  FRIEND_APPLICATION_LIST_UPDATED: 'friendApplicationListUpdated',
  /** New messages in order, each once. Also the user's own from other devices. */
  MESSAGE_RECEIVED: 'messageReceived',
  /** The other side has read some of the user's messages. */
  MESSAGE_READ: 'messageRead',
  MESSAGE_RECALLED: 'messageRecalled',
  MESSAGE_MODIFIED: 'messageModified',
  /** The user has deleted messages, maybe on another phone. */
  MESSAGE_DELETED: 'messageDeleted',
  /** A message is being sent, from any part of the app. */
  MESSAGE_SENDING: 'messageSending',
  /** The service has accepted a message. */
  MESSAGE_SENT: 'messageSent',
  /** A message could not be sent. To retry, call `sendMessage` with the same message. */
  MESSAGE_FAILED: 'messageFailed',
  /** Emitted once for each signal, even if the client reconnects. */
  SIGNAL_RECEIVED: 'signalReceived',
  /** A signal from or to this device has expired or was ended. */
  SIGNAL_ENDED: 'signalEnded',
} as const

/** Type of `data` for each event. Messages are new objects: replace existing ones by `ID`. */
export interface EventData {
  ready: undefined
  notReady: undefined
  kickedOut: { message: string }
  signatureExpired: undefined
  error: ChatFailure
  netStateChange: { state: 'connected' | 'connecting' | 'disconnected' }
  reload: undefined
  conversationListUpdated: undefined
  /** The `conversationID`. */
  conversationRead: string
  friendListUpdated: undefined
  friendApplicationListUpdated: FriendApplications
  messageReceived: ChatMessage[]
  messageRead: ChatMessage[]
  messageRecalled: ChatMessage[]
  messageModified: ChatMessage[]
  /** The `ID`s. */
  messageDeleted: string[]
  messageSending: ChatMessage[]
  messageSent: ChatMessage[]
  messageFailed: ChatMessage[]
  signalReceived: Signal
  signalEnded: Signal
}

export type EventName = keyof EventData
export type EventHandler<Name extends EventName> = (event: { name: Name; data: EventData[Name] }) => void

/** The response to a successful request. */
export interface Answer<Data = null> {
  code: 0
  data: Data
}

/** Requests that fail are rejected with this. `message` is meant for the user. */
export interface ChatFailure {
  code: number
  message: string
}

export const CODE = {
  /** The receiver has no active chat account. */
  UNKNOWN_RECEIVER: 20003,
  /** There was no connection or response in time. */
  NO_LINE: 1,
  /** The user lacks the permission. */
  NOT_ALLOWED: 2,
  NOT_FOUND: 3,
  WRONG_REQUEST: 4,
  /** The receiver has blocked the user, or the user the receiver. */
  BLOCKED: 5,
  SIGNATURE_EXPIRED: 6,
  SIGNATURE_WRONG: 7,
  /** The client was destroyed or logged out before the response. */
  CLOSED: 8,
  /** The file could not be uploaded. The failure's `message` says why. */
  NO_FILE: 9,
  TOO_LONG: 10,
} as const

// ---- Messages

interface Receiver {
  /** User code or group id. */
  to: string
  conversationType: ConversationType
  needReadReceipt?: boolean
  priority?: string
  cloudCustomData?: string
}

export type NewMessage<Payload> = Receiver & { payload: Payload }

export interface MessagePage {
  /** Oldest first. */
  messageList: ChatMessage[]
  /** For requesting the page of older messages; empty if there is none. */
  nextReqMessageID: string
  /** There are no older messages. */
  reachedStart: boolean
}

// ---- Signals

/** A short-lived event for another user, such as an incoming call. Active until it is ended or expires. */
export interface Signal<Data = unknown, EndData = unknown> {
  ID: string
  kind: string
  /** Chat accounts. */
  from: string
  to: string
  /** Empty if the company server has sent the signal. */
  fromDevice: string
  /** If set, only this device of the receiver gets the signal. */
  toDevice?: string
  data: Data
  /** When the signal expires: ms since 1970 by the service's clock. */
  until: number
  /** Set if somebody has ended the signal before it expired. */
  end?: { by: string; device: string; data: EndData }
}

export interface NewSignal<Data = unknown> {
  /** Signals with the same id count as one. */
  ID?: string
  to: string
  toDevice?: string
  kind: string
  data: Data
  /** In ms, up to ten minutes. */
  lasts: number
}

// ---- The client

/** A file that is uploaded when its message is sent. */
export interface LocalFile {
  file: File
  /** Object URL from which the phone shows the file until it is uploaded. */
  url: string
  /** The upload begins when this is resolved. */
  after?: Promise<unknown>
}

/** Connects the client with the company's file storage. */
export interface ChatPlugins {
  /** Uploads a file and returns its complete address. */
  uploadFile?: (file: File, message: Pick<ChatMessage, 'ID'>) => Promise<string>
}

export interface ChatClient {
  // Session
  registerPlugin(plugins: ChatPlugins): void
  /** Waits for a connection. Call it again to set a new signature. */
  login(account: { userID: string; userSig: string }): Promise<Answer>
  /** Never rejects. */
  logout(): Promise<Answer>
  /** Removes all listeners, disconnects and rejects open requests. May be called twice. */
  destroy(): void
  /** Ms since 1970 by the service's clock. The phone's clock may be wrong. */
  now(): number
  on<Name extends EventName>(name: Name, handler: EventHandler<Name>): void
  off<Name extends EventName>(name: Name, handler: EventHandler<Name>): void

  // Conversations
  /** Pinned conversations first, then the newest. Reads from memory, so it may be called often. */
  getConversationList(): Promise<Answer<{ conversationList: Conversation[] }>>
  /** Returns a conversation with current profiles, even if it has no messages. */
  getConversation(conversationID: string): Promise<Answer<{ conversation: Conversation }>>
  pinConversation(conversationID: string, isPinned: boolean): Promise<Answer>
  /** Hides the conversation until its next message. Its messages are kept. */
  deleteConversation(conversationID: string): Promise<Answer>
  markRead(conversationID: string): Promise<Answer>

  // Messages
  /**
   * Returns the newest messages or, with `nextReqMessageID`, the page of older ones. `count` is at most 50, the
   * default.
   */
  getMessageList(page: {
    conversationID: string
    nextReqMessageID?: string
    count?: number
  }): Promise<Answer<MessagePage>>
  createTextMessage(message: NewMessage<{ text: string }>): ChatMessage<'TIMTextElem'>
  /** Creates a text that mentions people. If a group's owner sends it, `TYPES.EVERYONE` mentions all members. */
  createMentionMessage(
    message: NewMessage<{ text: string; atUserList: string[] }>,
  ): ChatMessage<'TIMTextElem'>
  /** The recording is uploaded when the message is sent. */
  createAudioMessage(message: NewMessage<{ file: Recording }>): ChatMessage<'TIMSoundElem'>
  /**
   * With a `file`, `data` contains its object URL until the file is uploaded. To send several files in order, set
   * `after`.
   */
  createCustomMessage(
    message: NewMessage<CustomMessagePayload> & { file?: LocalFile },
  ): ChatMessage<'TIMCustomElem'>
  createForwardMessage(message: NewMessage<ChatMessage>): ChatMessage
  createMergedMessage(
    message: NewMessage<Omit<MergedHistoryPayload, 'messageList'> & { messageList: ChatMessage[] }>,
  ): ChatMessage<'TIMRelayElem'>
  /** Resolves when the service has accepted the message, with its time and sequence number. */
  sendMessage<Message extends ChatMessage>(message: Message): Promise<Answer<{ message: Message }>>
  /** Only the sender and the group's owner may recall a message, within 24 hours. */
  recallMessage(message: ChatMessage): Promise<Answer<{ message: ChatMessage }>>
  /** Deletes messages for the current user only. */
  deleteMessages(messages: ChatMessage[]): Promise<Answer>
  /** Replaces the message's payload for everyone. */
  modifyMessage(message: ChatMessage): Promise<Answer<{ message: ChatMessage }>>
  /**
   * Changes single fields in the `data` of a custom message. The others stay, even if somebody else changes them at
   * the same time.
   */
  changeData(
    message: Pick<ChatMessage, 'ID'>,
    fields: Record<string, unknown>,
  ): Promise<Answer<{ message: ChatMessage<'TIMCustomElem'> }>>

  // Signals
  /** Id of this phone, for signals that no other device should get. Changes when the app is restarted. */
  readonly device: string
  sendSignal<Data>(signal: NewSignal<Data>): Promise<Answer<Signal<Data>>>
  /** Ends a signal for both sides. Only the first end counts. */
  endSignal(ID: string, data?: unknown): Promise<Answer<Signal>>
  /** Signals from others that have not ended. */
  activeSignals(): Signal[]

  // People
  getUserProfiles(userIDList: string[]): Promise<Answer<UserProfile[]>>
  getFriendList(): Promise<Answer<Friend[]>>
  /** Returns only those users who are friends. */
  getFriendProfiles(userIDList: string[]): Promise<Answer<Friend[]>>
  updateFriend(friend: { userID: string; remark: string }): Promise<Answer>
  /** Sends a friend request. If the other side has already sent one, both become friends at once. */
  addFriend(application: {
    to: string
    wording?: string
    remark?: string
    groupName?: string
    source?: string
  }): Promise<Answer>
  /** Ends the friendships for both sides. */
  deleteFriends(userIDList: string[]): Promise<Answer>
  checkFriend(question: {
    userIDList: string[]
    type: (typeof TYPES)['SNS_CHECK_TYPE_BOTH']
  }): Promise<Answer<{ successUserIDList: { userID: string; relation: string }[] }>>
  getFriendApplicationList(): Promise<Answer<FriendApplications>>
  markFriendApplicationsRead(): Promise<Answer>
  acceptFriendApplication(application: { userID: string; remark?: string; type?: string }): Promise<Answer>
  refuseFriendApplication(application: { userID: string }): Promise<Answer>
  getFriendGroupList(): Promise<Answer<FriendGroup[]>>
  createFriendGroup(group: FriendGroup): Promise<Answer>
  renameFriendGroup(names: { oldName: string; newName: string }): Promise<Answer>
  deleteFriendGroup(group: { name: string }): Promise<Answer>
  addToFriendGroup(group: FriendGroup): Promise<Answer>
  removeFromFriendGroup(group: FriendGroup): Promise<Answer>
  /** Chat accounts. */
  getBlacklist(): Promise<Answer<string[]>>
  /** Also ends the friendships. Blocked people can't write to the user. */
  addToBlacklist(userIDList: string[]): Promise<Answer>
  removeFromBlacklist(userIDList: string[]): Promise<Answer>

  // Groups
  getGroupList(): Promise<Answer<{ groupList: Group[] }>>
  getGroup(groupID: string): Promise<Answer<{ group: Group }>>
  /** The creator becomes the owner and a member. */
  createGroup(group: {
    name: string
    groupID?: string
    type?: string
    avatar?: string
    introduction?: string
    memberList?: { userID: string }[]
  }): Promise<Answer<{ group: Group }>>
  /** Members may change the name. Everything else is up to the owner. */
  updateGroup(
    group: { groupID: string } & Partial<
      Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification'>
    >,
  ): Promise<Answer<{ group: Group }>>
  /** The owner first, then the others in the order in which they joined. */
  getGroupMemberList(list: {
    groupID: string
    count?: number
    offset?: number
  }): Promise<Answer<{ memberList: GroupMember[] }>>
  addGroupMember(members: {
    groupID: string
    userIDList: string[]
  }): Promise<Answer<{ successUserIDList: string[]; group: Group }>>
  removeGroupMembers(members: { groupID: string; userIDList: string[] }): Promise<Answer>
  /** Sets a member's name in the group. Without `userID`, the user's own. */
  setNameCard(card: { groupID: string; nameCard: string; userID?: string }): Promise<Answer>
  changeGroupOwner(owner: { groupID: string; newOwnerID: string }): Promise<Answer<{ group: Group }>>
  quitGroup(groupID: string): Promise<Answer>
  dissolveGroup(groupID: string): Promise<Answer>
  setRemindType(remind: { groupID: string; messageRemindType: RemindType }): Promise<Answer<{ group: Group }>>
}

export interface ChatService {
  create(options: { SDKAppID: string | number }): ChatClient
}
