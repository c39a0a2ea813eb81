import type { EmailInfo } from '@/api/records/mail'

const htmlEntities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
const escapeHtml = (text?: string) => text?.replace(/[&<>]/g, sign => htmlEntities[sign])

/** Start of each quoted header. Everything after the first one is quoted. */
const headerStart =
  '<div style="white-space: nowrap;"><div>------------------ 原始邮件 ------------------</div>'

const headerRow = (label: string, value: string, style = '') =>
  `<div class="email-show-b"><div class="email-show-c">${label}</div><div class="email-show-f">:</div>` +
  `<div class="email-show-e"${style}>${value}</div></div>`

const styleSheet = `<style>
.email-show-b { font-size: 14px; font-weight: 500; color: rgba(128, 128, 128, 1); margin:5px 0px; display: flex; }
.email-show-a { font-size: 20px; font-weight: 600; color: rgba(46, 46, 46, 1); }
.email-show-c { width:50px; text-align-last: justify; padding: 4px 0px; }
.email-show-e { background-color: #F2F2F2; padding: 4px 10px; border-radius: 100px; }
.email-show-f { margin-right:5px; padding: 4px 0px; }
</style>`

export class QuotedHeader {
  readonly subject
  readonly fromAddr
  readonly receiveAddr
  readonly sendDate
  private readonly html

  constructor(mail: Partial<Pick<EmailInfo, 'subject' | 'fromAddr' | 'receiveAddr' | 'sendDate'>>) {
    this.subject = escapeHtml(mail.subject)
    this.fromAddr = escapeHtml(mail.fromAddr)
    this.receiveAddr = escapeHtml(mail.receiveAddr)
    this.sendDate = escapeHtml(mail.sendDate)
    this.html = [
      headerStart,
      `<div class="email-show-a">${this.subject || '未填写'}</div>`,
      headerRow('发件人', this.fromAddr || '未填写'),
      headerRow('收件人', this.receiveAddr || '未填写'),
      headerRow('时间', this.sendDate || '暂无时间', ' style="background-color: #FFFFFF;"'),
      `</div>${styleSheet}`,
    ].join('')
  }

  getHtmlStr = () => this.html
}

/** Separates the sender's own text from the quoted mails. */
export function splitQuoted(content: string) {
  const headerIndex = content.indexOf(headerStart)
  return headerIndex < 0
    ? { content, quoted: '' }
    : { content: content.slice(0, headerIndex), quoted: content.slice(headerIndex) }
}

/** Thousands of forged headers would block the phone, so further ones share a section. */
const maxQuotedMails = 100

/** Returns the sender's text, each quoted header with its style sheet, and the text after each header. */
export function splitSections(content: string) {
  const [ownText, ...quoted] = content.split(headerStart)
  if (quoted.length > maxQuotedMails) quoted.push(quoted.splice(maxQuotedMails).join(headerStart))
  const parts = quoted.flatMap(text => {
    const [header] = /^[^]*?<\/style>/.exec(text) ?? [text]
    return [headerStart + header, text.slice(header.length)]
  })
  return [ownText, ...parts].filter(section => section.trim())
}
