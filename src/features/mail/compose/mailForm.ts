import type { EmailInfo } from '@/api/records/mail'
import { bareAddress } from '@/app/formatting/mailAddresses'
import type { AttachmentItem } from '@/api/records/common'
import { formatAttachment } from '../attachments'
import { partsOf, ReplyTitle } from './replyTitle'

/** What a mail is written for: an answer, a forward, or once more what was sent or kept as a draft. */
export type ComposeType = '' | 'reply' | 'relay' | 'reRdit'

export const blankMail = () => ({
  /** Typed. */
  receiveAddr: '',
  carbonAddr: '',
  /** Chosen among the contacts. */
  addressee: [] as string[],
  carbon: [] as string[],
  subject: '',
  attachment: [] as AttachmentItem[],
  content: '',
  /** The account to send from; without a choice the first one. */
  emailUserId: '',
})
export type MailForm = ReturnType<typeof blankMail>

/** The form with what it takes over from an earlier mail, and what stands quoted below the text. */
export function formFrom(mail: EmailInfo, type: ComposeType): { form: MailForm; quoted: string } {
  const { emailUserId, subject, receiveAddr, carbonAddr } = mail
  const form = { ...blankMail(), emailUserId, attachment: formatAttachment(mail.attachment) }
  if (type === 'reRdit') {
    const { content, quoted } = partsOf(mail.content)
    return { form: { ...form, subject, receiveAddr, carbonAddr, content }, quoted }
  }
  const header = new ReplyTitle(mail).getHtmlStr()
  return {
    form: {
      ...form,
      subject: `回复-${subject}`,
      receiveAddr: type === 'reply' ? bareAddress(mail.fromAddr) : '',
    },
    quoted: type === 'relay' ? header + mail.content : header,
  }
}
