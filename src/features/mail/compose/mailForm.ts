import type { EmailInfo } from '@/api/records/mail'
import { bareAddress } from '@/app/formatting/mailAddresses'
import type { AttachmentItem } from '@/api/records/common'
import { parseAttachments } from '../attachments'
import { splitQuoted, QuotedHeader } from './quotedHeader'

/** "reply" answers a mail, "relay" forwards it, and "reRdit" edits a sent mail or draft again. */
export type ComposeType = '' | 'reply' | 'relay' | 'reRdit'

export const blankMail = () => ({
  /** Typed addresses. */
  receiveAddr: '',
  carbonAddr: '',
  /** Selected contacts. */
  addressee: [] as string[],
  carbon: [] as string[],
  subject: '',
  attachment: [] as AttachmentItem[],
  content: '',
  /** Account of the sender. By default, the first one. */
  emailUserId: '',
})
export type MailForm = ReturnType<typeof blankMail>

/** Returns the form for answering, forwarding or editing a mail, and the quoted text. */
export function mailToForm(mail: EmailInfo, type: ComposeType): { form: MailForm; quoted: string } {
  const { emailUserId, subject, receiveAddr, carbonAddr } = mail
  const form = { ...blankMail(), emailUserId, attachment: parseAttachments(mail.attachment) }
  if (type === 'reRdit') {
    const { content, quoted } = splitQuoted(mail.content)
    return { form: { ...form, subject, receiveAddr, carbonAddr, content }, quoted }
  }
  const header = new QuotedHeader(mail).getHtmlStr()
  return {
    form: {
      ...form,
      subject: `回复-${subject}`,
      receiveAddr: type === 'reply' ? bareAddress(mail.fromAddr) : '',
    },
    quoted: type === 'relay' ? header + mail.content : header,
  }
}
