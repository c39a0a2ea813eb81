import type { EmailInfo } from '@/api/records/mail'

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
const escaped = (text?: string) => text?.replace(/[&<>]/g, sign => signs[sign])

/** Every quoted header begins like this: what a mail has from there on is not its writer's own. */
const beginning =
  '<div style="white-space: nowrap;"><div>------------------ 原始邮件 ------------------</div>'

const line = (label: string, value: string, style = '') =>
  `<div class="email-show-b"><div class="email-show-c">${label}</div><div class="email-show-f">:</div>` +
  `<div class="email-show-e"${style}>${value}</div></div>`

const looks = `<style>
.email-show-b { font-size: 14px; font-weight: 500; color: rgba(128, 128, 128, 1); margin:5px 0px; display: flex; }
.email-show-a { font-size: 20px; font-weight: 600; color: rgba(46, 46, 46, 1); }
.email-show-c { width:50px; text-align-last: justify; padding: 4px 0px; }
.email-show-e { background-color: #F2F2F2; padding: 4px 10px; border-radius: 100px; }
.email-show-f { margin-right:5px; padding: 4px 0px; }
</style>`

/** The header that quotes an earlier mail, for the body of the next one. */
export class ReplyTitle {
  readonly subject
  readonly fromAddr
  readonly receiveAddr
  readonly sendDate
  private readonly html

  constructor(mail: Partial<Pick<EmailInfo, 'subject' | 'fromAddr' | 'receiveAddr' | 'sendDate'>>) {
    this.subject = escaped(mail.subject)
    this.fromAddr = escaped(mail.fromAddr)
    this.receiveAddr = escaped(mail.receiveAddr)
    this.sendDate = escaped(mail.sendDate)
    this.html = [
      beginning,
      `<div class="email-show-a">${this.subject || '未填写'}</div>`,
      line('发件人', this.fromAddr || '未填写'),
      line('收件人', this.receiveAddr || '未填写'),
      line('时间', this.sendDate || '暂无时间', ' style="background-color: #FFFFFF;"'),
      `</div>${looks}`,
    ].join('')
  }

  getHtmlStr = () => this.html
}

/** The text that the writer of a mail has written, and what it quotes. */
export function partsOf(content: string) {
  const place = content.indexOf(beginning)
  return place < 0
    ? { content, quoted: '' }
    : { content: content.slice(0, place), quoted: content.slice(place) }
}

/** Thousands of forged headers would hold up the reader's phone: those behind so many stay together. */
const mostApart = 100

/** What a mail is made of: each quoted header up to the end of its style sheet, and each text behind one. */
export function sectionsOf(content: string) {
  const [own, ...quoted] = content.split(beginning)
  if (quoted.length > mostApart) quoted.push(quoted.splice(mostApart).join(beginning))
  const parts = quoted.flatMap(text => {
    const [header] = /^[^]*?<\/style>/.exec(text) ?? [text]
    return [beginning + header, text.slice(header.length)]
  })
  return [own, ...parts].filter(section => section.trim())
}
