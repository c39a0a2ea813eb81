export interface SessionUser {
  userId: string
  /** The chat account: company code, hyphen and user id. */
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
  isSysAdmin?: boolean
  isAdmin?: boolean
  /** The account was closed. */
  hasLeft?: boolean
  /** A guest from outside of the company, who can chat but is no colleague. */
  isVisitor?: boolean
}

/** The chat account of the session. */
export interface ImConfig {
  sdkAppid: string | number
  userSig: string
}

export interface SessionRecord {
  user: SessionUser
  imConfig: ImConfig
  /** Prefix that makes a stored path a complete address. */
  urlPrefix: string
  /** Name of the server's time zone, since offsets change with daylight saving time. */
  timeZone?: string
  company?: { industry?: string; versionStr?: string }
  companyCodeStr?: string
  /** Can only be used to end the session. */
  sessionId?: string
}

/** A captcha, with the public key for encrypting the password. */
export interface CodeImage {
  /** GIF as base64 text. */
  img: string
  uuid: string
  pk: string
}

export interface SmsCode {
  msg: string
  uuid: string
  pk: string
}

export interface CompanyChoice {
  companyId: string
  companyName: string
  /** For signing in to this company after a WeChat sign-in. */
  clientId?: string
}

/** Next step after a WeChat sign-in: 1 bind a phone number, 2 use this session token, 3 choose a company. */
export type WeChatSignIn = { type: 1 | 2; value: string } | { type: 3; value: CompanyChoice[] }
