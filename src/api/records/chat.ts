/** Sender of automatic notices. */
export const administrator = 'administrator'
/** Id of the conversation in which each user gets automatic notices. */
export const companyConversation = `C2C${administrator}`

/** A message that is pinned for all members of a group. */
export interface TopMsgRecord {
  id: string
  /** JSON text of the complete chat message. */
  content: string
  /** `userId` and name of the user who pinned it. */
  createId: string
  createBy: string
  status: number
  /** Names of the members who have confirmed it. Only set for the user who pinned it. */
  nickNameList: string[]
}

export interface GroupNotice {
  id: string
  /** The author. */
  userName: string
  groupNotice: string
}

/** Content of a message in the company server's history. Only its first element can be forwarded. */
export interface StoredMessageContent {
  id?: string
  /** Notices have their kind in `Desc` and their fields in `Data`. */
  msgBody: { MsgType: string; MsgContent: { Text?: string; Data?: unknown; Desc?: string } }[]
}

/** The company server's copy of a chat message. */
export interface StoredMessage {
  id: string
  nickName: string
  avatar: string
  fromAccount: string
  createTime: string
  /** JSON text of one `msgBody` element, or of a list. */
  msgBody: string
}
