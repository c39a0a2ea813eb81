/** What the chat service keeps of messages, people, groups and conversations. */

/** Fixed values that travel in records and requests. */
export const TYPES = {
  // Kinds of conversation
  C2C: 'C2C',
  GROUP: 'GROUP',
  SYSTEM: '@TIM#SYSTEM',
  // Kinds of message
  TEXT: 'TIMTextElem',
  IMAGE: 'TIMImageElem',
  VIDEO: 'TIMVideoFileElem',
  SOUND: 'TIMSoundElem',
  FILE: 'TIMFileElem',
  CUSTOM: 'TIMCustomElem',
  FACE: 'TIMFaceElem',
  MERGED: 'TIMRelayElem',
  GROUP_TIP: 'TIMGroupTipElem',
  // What a message's `priority` says
  PRIORITY_NORMAL: 'Normal',
  PRIORITY_HIGH: 'High',
  /** Stands in a mention list for everyone in the group. */
  EVERYONE: 'everyone',
  // Kinds of unread mention in a conversation
  AT_ME: 1,
  AT_ALL: 2,
  AT_ALL_AND_ME: 3,
  // How a member hears of a group's messages
  REMIND: 'notify',
  REMIND_SILENT: 'silent',
  REMIND_BLOCK: 'block',
  // Groups and their members
  WORK_GROUP: 'Work',
  OWNER: 'Owner',
  MEMBER: 'Member',
  // Friendship
  SNS_CHECK_TYPE_BOTH: 'both',
  SNS_TYPE_BOTH_WAY: 'bothWay',
  NOT_FRIENDS: 'none',
  AGREE: 'agree',
  /** An application that someone sent to the user. */
  APPLICATION_RECEIVED: 'Pendency_Type_ComeIn',
  APPLICATION_SENT: 'sent',
} as const

type Types = typeof TYPES

// ---- Messages

export type ConversationType = Types['C2C'] | Types['GROUP'] | Types['SYSTEM']

export interface TextPayload {
  text: string
  /** Who is mentioned: user ids and `TYPES.EVERYONE`. */
  atUserList?: string[]
}

/** A business notice or a card: `description` is its kind, `data` the JSON text of its fields. */
export interface CustomMessagePayload {
  data: string
  description: string
  extension: string
  /** Of the notices about pinned messages. */
  isRevoked?: boolean
}

export interface SoundPayload {
  url: string
  remoteAudioUrl: string
  uuid: string
  /** Bytes. */
  size: number
  /** Whole seconds. */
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

/** One message inside a merged history. */
export interface MergedMessage {
  ID: string
  nick: string
  avatar: string
  /** Seconds since the epoch. */
  time: number
  messageBody: MessageElement[]
}

export interface MergedHistoryPayload {
  title: string
  messageList: MergedMessage[]
  abstractList: string[]
  compatibleText: string
}

/** What happened in a group: 1 joined, 2 left, 3 removed, 6 the group's fields changed. */
export interface GroupTipPayload {
  operationType: 1 | 2 | 3 | 4 | 5 | 6 | 7
  operatorID: string
  operatorNick: string
  /** The first of those whom it concerns, */
  memberList: { userID: string; nick: string }[]
  /** and how many they are. */
  memberCount?: number
  /** The fields that changed, with their new values. */
  changedFields?: Partial<Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification' | 'ownerID'>>
}

/** A line of the system conversation: 4 removed from a group, 5 the group was dissolved. */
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
  /** Only in the system conversation. */
  SystemNotice: SystemNoticePayload
}

export type MessageType = keyof Payloads

export type MessageElement = { [Type in MessageType]: { type: Type; payload: Payloads[Type] } }[MessageType]

export interface MessageFields {
  /** Final from the moment the message is made. */
  ID: string
  conversationID: string
  conversationType: ConversationType
  /** "in" from others, "out" the user's own. */
  flow: 'in' | 'out'
  from: string
  /** The receiver's user id or the group's id. */
  to: string
  nick: string
  /** The sender's name in the group. */
  nameCard: string
  avatar: string
  /** Seconds since the epoch, stamped by the service. */
  time: number
  /** Rises within the conversation. 0 until the service has accepted the message. */
  sequence: number
  random: number
  priority: string
  status: 'sending' | 'success' | 'fail'
  isRevoked: boolean
  /** The group's owner who has taken it back; nothing when it was the sender. */
  recalledBy?: string
  /** One to one: the other side has read it. */
  isPeerRead: boolean
  needReadReceipt: boolean
  /** Shown to those who are online and kept nowhere. No part of the app sends such messages. */
  isOnlineOnly: boolean
  cloudCustomData?: string
}

/** A message. Its `type` tells what the `payload` holds. */
export type ChatMessage<Type extends MessageType = MessageType> = {
  [Each in Type]: MessageFields & { type: Each; payload: Payloads[Each] }
}[Type]

// ---- People

export interface UserProfile {
  userID: string
  nick: string
  /** A complete address, or empty. */
  avatar: string
}

export interface Friend {
  userID: string
  remark: string
  profile: UserProfile
  /** Names of the friend groups that hold this friend. */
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
  /** Seconds since the epoch. */
  time: number
}

export interface FriendApplications {
  friendApplicationList: FriendApplication[]
  /** Received and not yet marked read. */
  unreadCount: number
}

// ---- Groups

export type RemindType = Types['REMIND'] | Types['REMIND_SILENT'] | Types['REMIND_BLOCK']
export type GroupRole = Types['OWNER'] | Types['MEMBER']

export interface GroupProfile {
  groupID: string
  name: string
  /** A stored path, shown after `urlPrefix`; or empty. */
  avatar: string
  type: string
  ownerID: string
  introduction: string
  notification: string
  memberCount: number
  /** Seconds since the epoch. */
  createTime: number
}

/** A group with the caller's own place in it. */
export interface Group extends GroupProfile {
  selfInfo: { role: GroupRole; messageRemindType: RemindType; nameCard: string }
}

export interface GroupMember extends UserProfile {
  nameCard: string
  role: GroupRole
  /** Seconds since the epoch. */
  joinTime: number
}

// ---- Conversations

export interface LastMessage {
  ID: string
  type: MessageType
  payload: MessageElement['payload']
  /** The client's own preview text. */
  messageForShow: string
  isRevoked: boolean
  recalledBy?: string
  /** Seconds since the epoch. */
  lastTime: number
  lastSequence: number
  nick: string
  fromAccount: string
}

export interface Conversation {
  /** "C2C" + user id, "GROUP" + group id, or `TYPES.SYSTEM`. */
  conversationID: string
  type: ConversationType
  /** The user's own name for the other side (one to one). */
  remark: string
  userProfile?: UserProfile
  groupProfile?: GroupProfile
  unreadCount: number
  isPinned: boolean
  /** Of a group. */
  messageRemindType?: RemindType
  /** Unread mentions of the user: `atTypeArray[0]` is `TYPES.AT_ME`, `AT_ALL` or `AT_ALL_AND_ME`. */
  groupAtInfoList: { atTypeArray: number[]; messageSequence: number }[]
  /** Nothing before the first message. */
  lastMessage?: LastMessage
}
