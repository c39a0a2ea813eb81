export interface MailAccount {
  id: string
  emailAddress: string
  emailType: string
}

export interface Mail {
  id: string
  /** 1 once it has been read. */
  readed: 0 | 1
}

export interface MailContacts {
  /** People written to lately. */
  common: Record<string, unknown>[]
  company: Record<string, unknown>[]
}
