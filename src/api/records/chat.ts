/** The sender of notices that no person has written. */
export const administrator = 'administrator'
/** The conversation in which everyone finds the notices of the company. */
export const companyConversation = `C2C${administrator}`

/** A message pinned for everyone in its conversation. */
export interface TopMsgRecord {
  id: string
  /** JSON text of the whole chat message. */
  content: string
  /** Who pinned it: the `userId`, and the name. */
  createId: string
  createBy: string
  status: number
  /** The members who have confirmed it. */
  nickNameList: string[]
}

export interface GroupNotice {
  id: string
  /** Who wrote it. */
  userName: string
  groupNotice: string
}

/** What a kept message says. Only its first element is sent on when it is forwarded. */
export interface KeptRecord {
  /** Of the message. */
  id?: string
  /** `Data` is the record of a notice, `Desc` its kind. */
  msgBody: { MsgType: string; MsgContent: { Text?: string; Data?: unknown; Desc?: string } }[]
}

/** The company server's copy of a chat message. */
export interface KeptMessage {
  id: string
  nickName: string
  avatar: string
  fromAccount: string
  createTime: string
  /** JSON text. */
  msgBody: string
}
