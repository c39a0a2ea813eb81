/** The signed-in user. */
export interface SessionUser {
  userId: string
  /** The user's account in the chat: the company's code, a hyphen and the user's id. */
  userCode: string
  userName: string
  nickName: string
  avatar: string
  phonenumber: string
  companyId: string
  companyCode: string
  postName?: string
  dept?: { deptId: string; deptName: string }
  company?: { companyId: string; companyName: string }
}

/** The chat account of the session. */
export interface ImConfig {
  sdkAppid: string | number
  userSig: string
}

/** The answer of /getInfo. */
export interface SessionRecord {
  user: SessionUser
  imConfig: ImConfig
  /** Put before the stored path of a file to make it an address. */
  urlPrefix: string
  company?: { industry?: string; versionStr?: string }
  companyCodeStr?: string
}
