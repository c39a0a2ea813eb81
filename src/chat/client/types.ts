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

/**
 * What the app asks of a chat service. Our own implementation stands beside this file; a company with
 * another service puts its own behind the same interface (see `index.ts`).
 */

export * from '@/api/records/conversations'

export const EVENT = {
  /** Logged in, everything missed is fetched: the client can be asked. */
  SDK_READY: 'ready',
  SDK_NOT_READY: 'notReady',
  /** The service refuses the account for good. */
  KICKED_OUT: 'kickedOut',
  /** The signature has run out. The client stays away until `login` brings a new one. */
  SIGNATURE_EXPIRED: 'signatureExpired',
  ERROR: 'error',
  NET_STATE_CHANGE: 'netStateChange',
  /** So much was missed that open lists should load again from the start. */
  SDK_RELOAD: 'reload',
  CONVERSATION_LIST_UPDATED: 'conversationListUpdated',
  /** Nothing in the conversation is unread any more, wherever it was read. */
  CONVERSATION_READ: 'conversationRead',
  FRIEND_LIST_UPDATED: 'friendListUpdated',
  FRIEND_APPLICATION_LIST_UPDATED: 'friendApplicationListUpdated',
  /** Messages of others, and the user's own from other devices, in order, each once. */
  MESSAGE_RECEIVED: 'messageReceived',
  /** Own messages that the other side has now read. */
  MESSAGE_READ: 'messageRead',
  MESSAGE_RECALLED: 'messageRecalled',
  MESSAGE_MODIFIED: 'messageModified',
  /** The user has deleted them, here or on another phone. */
  MESSAGE_DELETED: 'messageDeleted',
  /** An own message is on its way, whatever part of the app sends it. */
  MESSAGE_SENDING: 'messageSending',
  /** It was accepted by the service. */
  MESSAGE_SENT: 'messageSent',
  /** It was refused. `sendMessage` tries again with the same message. */
  MESSAGE_FAILED: 'messageFailed',
  /** Comes once, also after a break of the line. */
  SIGNAL_RECEIVED: 'signalReceived',
  /** One that was received or sent here: somebody has ended it, or its time has run out. */
  SIGNAL_ENDED: 'signalEnded',
} as const

/** What the handler of each event finds in `data`. Messages are new records: replace the held ones by `ID`. */
export interface EventData {
  ready: undefined
  notReady: undefined
  kickedOut: { message: string }
  signatureExpired: undefined
  error: ChatFailure
  netStateChange: { state: 'connected' | 'connecting' | 'disconnected' }
  reload: undefined
  conversationListUpdated: undefined
  /** Its `conversationID`. */
  conversationRead: string
  friendListUpdated: undefined
  friendApplicationListUpdated: FriendApplications
  messageReceived: ChatMessage[]
  messageRead: ChatMessage[]
  messageRecalled: ChatMessage[]
  messageModified: ChatMessage[]
  /** Each by its `ID`. */
  messageDeleted: string[]
  messageSending: ChatMessage[]
  messageSent: ChatMessage[]
  messageFailed: ChatMessage[]
  signalReceived: Signal
  signalEnded: Signal
}

export type EventName = keyof EventData
export type EventHandler<Name extends EventName> = (event: { name: Name; data: EventData[Name] }) => void

/** An operation that went well. */
export interface Answer<Data = null> {
  code: 0
  data: Data
}

/** An operation that was refused rejects with this. `message` can be shown to the user. */
export interface ChatFailure {
  code: number
  message: string
}

export const CODE = {
  /** The receiver has no account in the chat. */
  UNKNOWN_RECEIVER: 20003,
  /** No line to the service in time. */
  NO_LINE: 1,
  /** The caller has no right to this. */
  NOT_ALLOWED: 2,
  NOT_FOUND: 3,
  WRONG_REQUEST: 4,
  /** The other side has blocked the caller. */
  BLOCKED: 5,
  SIGNATURE_EXPIRED: 6,
  SIGNATURE_WRONG: 7,
  /** The client was destroyed or logged out meanwhile. */
  CLOSED: 8,
  /** The file of a message was not stored. The failure's text says why. */
  NO_FILE: 9,
  TOO_LONG: 10,
} as const

// ---- Messages

interface Receiver {
  /** The receiver's user id or the group's id. */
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
  /** Asks for the page before this one; empty on the last. */
  nextReqMessageID: string
  /** There is nothing older. */
  reachedStart: boolean
}

// ---- Signals

/** Told at once and stored nowhere, such as a call that rings. It stands until its end. */
export interface Signal<Data = unknown, EndData = unknown> {
  ID: string
  kind: string
  /** User ids. */
  from: string
  to: string
  /** Empty when the company server itself has sent it. */
  fromDevice: string
  /** Only this device of the receiver gets it. */
  toDevice?: string
  data: Data
  /** When its time runs out: milliseconds by the service's clock. */
  until: number
  /** Who has ended it before that, and what they said. */
  end?: { by: string; device: string; data: EndData }
}

export interface NewSignal<Data = unknown> {
  /** Sent again with the same one it stays one signal. */
  ID?: string
  to: string
  toDevice?: string
  kind: string
  data: Data
  /** Milliseconds, ten minutes at the most. */
  lasts: number
}

// ---- The client

/** A file that is uploaded when its message is sent. */
export interface LocalFile {
  file: File
  /** Shows it on this phone. In the message it stands wherever the address of the stored file will. */
  url: string
  /** Settles once the file is allowed to go. */
  after?: Promise<unknown>
}

/** How files of messages reach the company's storage. */
export interface ChatPlugins {
  /** Stores a file and gives its complete address, which ends in the file's true extension. */
  uploadFile?: (file: File, message: Pick<ChatMessage, 'ID'>) => Promise<string>
}

export interface ChatClient {
  // Session
  registerPlugin(plugins: ChatPlugins): void
  /** Waits for a line instead of failing. Again on the same client: with a new signature. */
  login(account: { userID: string; userSig: string }): Promise<Answer>
  /** Always settles. */
  logout(): Promise<Answer>
  /** Releases handlers and connection. What is still under way is refused. Safe to call twice. */
  destroy(): void
  /** Milliseconds since the epoch by the clock that stamps the messages. The phone's own may be wrong. */
  now(): number
  on<Name extends EventName>(name: Name, handler: EventHandler<Name>): void
  off<Name extends EventName>(name: Name, handler: EventHandler<Name>): void

  // Conversations
  /** Pinned first, then newest. Answers from memory: cheap after every page change. */
  getConversationList(): Promise<Answer<{ conversationList: Conversation[] }>>
  /** One conversation with fresh profiles, also one that has no message yet. */
  getConversation(conversationID: string): Promise<Answer<{ conversation: Conversation }>>
  pinConversation(conversationID: string, isPinned: boolean): Promise<Answer>
  /** Takes it off the list until its next message. The messages stay. */
  deleteConversation(conversationID: string): Promise<Answer>
  markRead(conversationID: string): Promise<Answer>

  // Messages
  /** The newest page without `nextReqMessageID`, else the page before. 50 messages unless `count` says less. */
  getMessageList(page: {
    conversationID: string
    nextReqMessageID?: string
    count?: number
  }): Promise<Answer<MessagePage>>
  createTextMessage(message: NewMessage<{ text: string }>): ChatMessage<'TIMTextElem'>
  /** A text that mentions people, or everyone with `TYPES.EVERYONE`. */
  createMentionMessage(
    message: NewMessage<{ text: string; atUserList: string[] }>,
  ): ChatMessage<'TIMTextElem'>
  /** The recording is uploaded when the message is sent. */
  createAudioMessage(message: NewMessage<{ file: Recording }>): ChatMessage<'TIMSoundElem'>
  /**
   * With a `file`, the `data` names that by `url`, an object URL, wherever the address of the stored file shall
   * stand: it is uploaded when the message is sent, and until then the phone shows it by that URL. Files that
   * shall arrive in their order wait `after` one another.
   */
  createCustomMessage(
    message: NewMessage<CustomMessagePayload> & { file?: LocalFile },
  ): ChatMessage<'TIMCustomElem'>
  /** The same content for another receiver. */
  createForwardMessage(message: NewMessage<ChatMessage>): ChatMessage
  /** Several messages as one history. */
  createMergedMessage(
    message: NewMessage<Omit<MergedHistoryPayload, 'messageList'> & { messageList: ChatMessage[] }>,
  ): ChatMessage<'TIMRelayElem'>
  /** Resolves when the service has accepted the message, which then carries its time and sequence. */
  sendMessage<Message extends ChatMessage>(message: Message): Promise<Answer<{ message: Message }>>
  /** By its sender, or by the group's owner. */
  recallMessage(message: ChatMessage): Promise<Answer<{ message: ChatMessage }>>
  /** For oneself only. */
  deleteMessages(messages: ChatMessage[]): Promise<Answer>
  /** Stores the message's changed payload for everyone. */
  modifyMessage(message: ChatMessage): Promise<Answer<{ message: ChatMessage }>>
  /** Changes single fields in the `data` of a custom message. The others stay, whoever changes them meanwhile. */
  changeData(
    message: Pick<ChatMessage, 'ID'>,
    fields: Record<string, unknown>,
  ): Promise<Answer<{ message: ChatMessage<'TIMCustomElem'> }>>

  // Signals
  /** This phone, for signals that only it shall get. The same until the app ends. */
  readonly device: string
  sendSignal<Data>(signal: NewSignal<Data>): Promise<Answer<Signal<Data>>>
  /** Ends it on both sides. The first end holds. */
  endSignal(ID: string, data?: unknown): Promise<Answer<Signal>>
  /** What others have signalled and nobody has ended. */
  standingSignals(): Signal[]

  // People
  getUserProfiles(userIDList: string[]): Promise<Answer<UserProfile[]>>
  getFriendList(): Promise<Answer<Friend[]>>
  /** Those of the ids that are friends. */
  getFriendProfiles(userIDList: string[]): Promise<Answer<Friend[]>>
  updateFriend(friend: { userID: string; remark: string }): Promise<Answer>
  /** Sends an application. Is the other side waiting for the same, both are friends at once. */
  addFriend(application: {
    to: string
    wording?: string
    remark?: string
    groupName?: string
    source?: string
  }): Promise<Answer>
  /** Ends the friendship on both sides. */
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
  /** User ids. */
  getBlacklist(): Promise<Answer<string[]>>
  /** Ends the friendship, and the blocked can't write to the user any more. */
  addToBlacklist(userIDList: string[]): Promise<Answer>
  removeFromBlacklist(userIDList: string[]): Promise<Answer>

  // Groups
  /** The groups that the user belongs to. */
  getGroupList(): Promise<Answer<{ groupList: Group[] }>>
  getGroup(groupID: string): Promise<Answer<{ group: Group }>>
  /** The creator is owner and member. */
  createGroup(group: {
    name: string
    groupID?: string
    type?: string
    avatar?: string
    introduction?: string
    memberList?: { userID: string }[]
  }): Promise<Answer<{ group: Group }>>
  /** Members may change the name; introduction, notice and picture are the owner's. */
  updateGroup(
    group: { groupID: string } & Partial<
      Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification'>
    >,
  ): Promise<Answer<{ group: Group }>>
  /** In the order in which they joined. */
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
  /** The name in the group, of oneself unless `userID` says another's. */
  setNameCard(card: { groupID: string; nameCard: string; userID?: string }): Promise<Answer>
  changeGroupOwner(owner: { groupID: string; newOwnerID: string }): Promise<Answer<{ group: Group }>>
  quitGroup(groupID: string): Promise<Answer>
  dissolveGroup(groupID: string): Promise<Answer>
  setRemindType(remind: { groupID: string; messageRemindType: RemindType }): Promise<Answer<{ group: Group }>>
}

/** Where the app gets its chat client from. */
export interface ChatService {
  create(options: { SDKAppID: string | number }): ChatClient
}
