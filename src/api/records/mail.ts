/** 0 drafts, 1 sent, 2 inbox. */
export type MailBox = 0 | 1 | 2

export interface EmailAccount {
  id: string
  emailAddress: string
  /** The code of an `EmailPlatform`. */
  emailType: string
  /** With which the server signs in to the platform. */
  emailAuthcode?: string
  /** 1 enabled. */
  status: 0 | 1
  createBy: string
}

export interface EmailPlatform {
  emailType: string
  emailTypeName: string
  /** A page that tells how to get the authorisation code. */
  authCodeDetail: string
}

export interface EmailInfo {
  id: string
  emailUserId: string
  emailType: string
  emailAddress: string
  fromAddr: string
  /** Addresses, joined by ",". */
  receiveAddr: string
  carbonAddr: string
  subject: string
  /** HTML. */
  content: string
  /** Addresses of the files, joined by ",": behind each stands the file's name, as "…/files/9f….pdf/报价.pdf". */
  attachment: string
  boxType: MailBox
  readed: 0 | 1
  /** Of a sent mail: 1 has gone out. */
  sendStatus?: number
  /** Of a sent mail: the addresses that nobody has, joined by ",". */
  missingAddr?: string
  createTime: string
  sendDate: string
}

/** A mail in a list. */
export type EmailRow = Omit<EmailInfo, 'content' | 'carbonAddr' | 'attachment' | 'missingAddr'>

/** What came of a mail that was sent or kept as a draft. */
export interface SavedMail {
  id: string
  missingAddr?: string
  /** Somebody got it. */
  reached?: boolean
}

export interface EmailContactGroup {
  id: string
  name: string
  childList?: EmailContactGroup[]
  /** Of a person. */
  params?: { email: string }
}

export interface EmailContacts {
  /** Those written to lately. */
  common: { emailAddress: string }[]
  company: EmailContactGroup[]
}
