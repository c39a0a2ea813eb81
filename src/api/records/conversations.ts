export const TYPES = {
  // Types of conversations
  C2C: 'C2C',
  GROUP: 'GROUP',
  SYSTEM: '@TIM#SYSTEM',
  // Types of messages
  TEXT: 'TIMTextElem',
  IMAGE: 'TIMImageElem',
  VIDEO: 'TIMVideoFileElem',
  SOUND: 'TIMSoundElem',
  FILE: 'TIMFileElem',
  CUSTOM: 'TIMCustomElem',
  FACE: 'TIMFaceElem',
  MERGED: 'TIMRelayElem',
  GROUP_TIP: 'TIMGroupTipElem',
  // Message priorities
  PRIORITY_NORMAL: 'Normal',
  PRIORITY_HIGH: 'High',
  /** In a list of mentions: everyone in the group. */
  EVERYONE: 'everyone',
  // Types of unread mentions in a conversation
  AT_ME: 1,
  AT_ALL: 2,
  AT_ALL_AND_ME: 3,
  // How members are notified of a group's messages
  REMIND: 'notify',
  REMIND_SILENT: 'silent',
  REMIND_BLOCK: 'block',
  // Groups
  WORK_GROUP: 'Work',
  OWNER: 'Owner',
  MEMBER: 'Member',
  // Friendship
  SNS_CHECK_TYPE_BOTH: 'both',
  SNS_TYPE_BOTH_WAY: 'bothWay',
  NOT_FRIENDS: 'none',
  AGREE: 'agree',
  APPLICATION_RECEIVED: 'Pendency_Type_ComeIn',
  APPLICATION_SENT: 'sent',
} as const

type Types = typeof TYPES

// ---- Messages

export type ConversationType = Types['C2C'] | Types['GROUP'] | Types['SYSTEM']

export interface TextPayload {
  text: string
  /** `userID`s of mentioned people. `TYPES.EVERYONE` mentions the whole group. */
  atUserList?: string[]
}

/** A business notice or a card. `description` is its kind, `data` JSON text of its fields. */
export interface CustomMessagePayload {
  data: string
  description: string
  extension: string
  /** Only true in notices about pinned messages. */
  isRevoked?: boolean
}

export interface SoundPayload {
  url: string
  remoteAudioUrl: string
  uuid: string
  /** In bytes. */
  size: number
  /** In whole seconds. */
  second: number
}

export interface ImagePayload {
  imageInfoArray: { url: string; width?: number; height?: number }[]
}

export interface VideoPayload {
  videoUrl: string
  thumbUrl?: string
}

export interface FilePayload {
  fileName: string
  fileUrl: string
  fileSize?: number
}

/** A message in a forwarded history. */
export interface MergedMessage {
  ID: string
  nick: string
  avatar: string
  /** In s since the epoch. */
  time: number
  messageBody: MessageElement[]
}

export interface MergedHistoryPayload {
  title: string
  messageList: MergedMessage[]
  abstractList: string[]
  compatibleText: string
}

/** An event in a group: 1 joined, 2 left, 3 removed, 6 group fields changed. */
export interface GroupTipPayload {
  operationType: 1 | 2 | 3 | 4 | 5 | 6 | 7
  operatorID: string
  operatorNick: string
  /** The first people whom the event concerns. */
  memberList: { userID: string; nick: string }[]
  /** Number of all people whom the event concerns. */
  memberCount?: number
  changedFields?: Partial<Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification' | 'ownerID'>>
}

/** A message in the system conversation: 4 removed from a group, 5 group dissolved. */
export interface SystemNoticePayload {
  operationType: number
  operatorID: string
  groupProfile: { groupID: string; name: string }
  messageRemindType?: RemindType
  userDefinedField?: string
}

export interface Payloads {
  TIMTextElem: TextPayload
  TIMCustomElem: CustomMessagePayload
  TIMSoundElem: SoundPayload
  TIMImageElem: ImagePayload
  TIMVideoFileElem: VideoPayload
  TIMFileElem: FilePayload
  TIMFaceElem: { index: number; data: string }
  TIMRelayElem: MergedHistoryPayload
  TIMGroupTipElem: GroupTipPayload
  SystemNotice: SystemNoticePayload
}

export type MessageType = keyof Payloads

export type MessageElement = { [Type in MessageType]: { type: Type; payload: Payloads[Type] } }[MessageType]

export interface MessageFields {
  /** Set when the message is created. Never changes. */
  ID: string
  conversationID: string
  conversationType: ConversationType
  /** "in" for received messages, "out" for sent ones. */
  flow: 'in' | 'out'
  from: string
  /** The receiver's `userID` or the group's id. */
  to: string
  nick: string
  /** The sender's name in the group. */
  nameCard: string
  avatar: string
  /** When the service received the message, in s since the epoch. */
  time: number
  /** Rises within a conversation. 0 until the service has accepted the message. */
  sequence: number
  random: number
  priority: string
  status: 'sending' | 'success' | 'fail'
  isRevoked: boolean
  /** The group owner who recalled the message. Not set if the sender did. */
  recalledBy?: string
  /** Whether the other person has read it. Only in conversations of two people. */
  isPeerRead: boolean
  needReadReceipt: boolean
  /** Only shown to users who are online, not stored. The app never sends such messages. */
  isOnlineOnly: boolean
  cloudCustomData?: string
}

export type ChatMessage<Type extends MessageType = MessageType> = {
  [Each in Type]: MessageFields & { type: Each; payload: Payloads[Each] }
}[Type]

// ---- People

export interface UserProfile {
  userID: string
  nick: string
  /** Address or stored path, or empty. */
  avatar: string
}

export interface Friend {
  userID: string
  remark: string
  profile: UserProfile
  /** Names of the groups of friends that contain this friend. */
  groupList: string[]
}

export interface FriendGroup {
  name: string
  userIDList: string[]
}

export interface FriendApplication {
  userID: string
  nick: string
  avatar: string
  wording: string
  source: string
  /** `TYPES.APPLICATION_RECEIVED` or `TYPES.APPLICATION_SENT`. */
  type: string
  /** In s since the epoch. */
  time: number
}

export interface FriendApplications {
  friendApplicationList: FriendApplication[]
  /** Received requests that are not marked as read. */
  unreadCount: number
}

// ---- Groups

export type RemindType = Types['REMIND'] | Types['REMIND_SILENT'] | Types['REMIND_BLOCK']
export type GroupRole = Types['OWNER'] | Types['MEMBER']

export interface GroupProfile {
  groupID: string
  name: string
  /** A stored path, which needs `urlPrefix`, or empty. */
  avatar: string
  type: string
  ownerID: string
  introduction: string
  notification: string
  memberCount: number
  /** In s since the epoch. */
  createTime: number
}

export interface Group extends GroupProfile {
  selfInfo: { role: GroupRole; messageRemindType: RemindType; nameCard: string }
}

export interface GroupMember extends UserProfile {
  nameCard: string
  role: GroupRole
  /** In s since the epoch. */
  joinTime: number
}

// ---- Conversations

export interface LastMessage {
  ID: string
  type: MessageType
  payload: MessageElement['payload']
  /** Preview text, created by the client. */
  messageForShow: string
  isRevoked: boolean
  recalledBy?: string
  /** In s since the epoch. */
  lastTime: number
  lastSequence: number
  nick: string
  fromAccount: string
}

export interface Conversation {
  /** "C2C" and a `userID`, "GROUP" and a group id, or `TYPES.SYSTEM`. */
  conversationID: string
  type: ConversationType
  /** The name that the user gave the other person, in conversations of two people. */
  remark: string
  userProfile?: UserProfile
  groupProfile?: GroupProfile
  unreadCount: number
  isPinned: boolean
  messageRemindType?: RemindType
  /** Unread mentions of the user. `atTypeArray[0]` is `TYPES.AT_ME`, `AT_ALL` or `AT_ALL_AND_ME`. */
  groupAtInfoList: { atTypeArray: number[]; messageSequence: number }[]
  /** Not set before the first message. */
  lastMessage?: LastMessage
}
