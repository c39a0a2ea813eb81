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
  /** The system administrator of the company. */
  isSysAdmin?: boolean
  /** An administrator. */
  isAdmin?: boolean
  /** The account was deleted. */
  hasLeft?: boolean
  /** No colleague: an account for those who are invited to read. */
  isVisitor?: boolean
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
  /** The company's, by name: where clocks change, hours differ over the year. */
  timeZone?: string
  company?: { industry?: string; versionStr?: string }
  companyCodeStr?: string
  /** Ends the session on the server and opens nothing. */
  sessionId?: string
}

/** A picture with letters to read, and the public key that the password is encrypted with. */
export interface CodeImage {
  /** A GIF as base64 text. */
  img: string
  uuid: string
  pk: string
}

export interface SmsCode {
  msg: string
  uuid: string
  pk: string
}

/** A company in which the phone's owner has an account. */
export interface CompanyChoice {
  companyId: string
  companyName: string
  /** Signs in to this company after a WeChat sign-in. */
  clientId?: string
}

/** What follows a WeChat sign-in: binding a phone number (1), the session (2) or the choice of a company (3). */
export type WeChatSignIn = { type: 1 | 2; value: string } | { type: 3; value: CompanyChoice[] }
