/** 0 drafts, 1 sent, 2 inbox. */
export type MailBox = 0 | 1 | 2

export interface EmailAccount {
  id: string
  emailAddress: string
  emailType: string
  emailAuthcode?: string
  /** 1: enabled. */
  status: 0 | 1
  createBy: string
}

export interface EmailPlatform {
  emailType: string
  emailTypeName: string
  /** Address of a page that explains how to get the authorisation code. */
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
  /** Addresses of files, joined by ",". Most end in the file's name: "…/files/9f….pdf/报价.pdf". */
  attachment: string
  boxType: MailBox
  readed: 0 | 1
  /** 1: sent to all recipients. Only for sent mails. */
  sendStatus?: number
  /** Recipients that don't exist, joined by ",". Only for sent mails. */
  missingAddr?: string
  createTime: string
  sendDate: string
}

export type EmailRow = Omit<EmailInfo, 'content' | 'carbonAddr' | 'attachment' | 'missingAddr'>

export interface SavedMail {
  id: string
  missingAddr?: string
  /** Whether the mail has reached at least one recipient. */
  reached?: boolean
}

export interface EmailContactGroup {
  id: string
  name: string
  childList?: EmailContactGroup[]
  /** Only people have an address. */
  params?: { email: string }
}

export interface EmailContacts {
  /** Addresses of recent recipients. */
  common: { emailAddress: string }[]
  company: EmailContactGroup[]
}
