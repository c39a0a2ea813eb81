/** A message pinned for everyone in its conversation. */
export interface TopMsgRecord {
  id: string
  /** JSON text of the whole chat message. */
  content: string
  createId: string
  createBy: string
  status: number
  nickNameList: string[]
}

export interface GroupNotice {
  id: string
  groupId: string
  groupNotice: string
  createBy: string
  createTime: string
}

/** The company server's copy of a chat message. */
export interface KeptMessage {
  id: string
  fromAccount: string
  toAccount: string
  groupId: string
  msgType: string
  /** JSON text. */
  msgBody: string
  createTime: string
}
