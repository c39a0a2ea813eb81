import type { EmailInfo, SavedMail } from '../../src/api/records/mail'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { bareAddress, splitAddresses } from '../../src/app/formatting/mailAddresses'
import { Refused, savedAlready } from '../http/responses'
import { Records, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { defineDomain, type Services } from '../services'
import { Accounts, type Account } from './accounts'
import { Contacts } from './contacts'
import type { MailForm, MailsQuery } from './requests'

/** Fields of a `Letter` that each `Mail` repeats, for lists and searches. */
interface Envelope {
  subject: string
  fromAddr: string
  receiveAddr: string
  /** Paths on this server, joined by ",". */
  attachment: string
  beginning: string
}

/** Shared by all copies of a mail, and removed with the last one. */
interface Letter extends Envelope {
  carbonAddr: string
  content: string
}

/** A letter's copy in the mailbox of its sender or of a recipient. */
interface Mail
  extends Envelope, Pick<EmailInfo, 'boxType' | 'readed' | 'emailUserId' | 'emailType' | 'emailAddress'> {
  letterId: string
  sendStatus?: number
  /** Recipients' addresses that have no account on this server, joined by ",". */
  missingAddr?: string
}

const maxRecipients = 500

const beginningOf = (html: string) => textOfHtml(html.slice(0, 20_000)).slice(0, 2000)

const mailNotFound = () => new Refused('该邮件不存在或已删除')

const roleOf = ({ boxType, readed }: { boxType: number; readed?: number }) =>
  boxType === 2 ? (readed === undefined ? 'inbox' : readed ? 'read' : 'unread') : boxType ? 'sent' : 'draft'

/** Delivers mails between accounts on this server. */
export class Mails {
  readonly records
  readonly accounts
  readonly contacts
  private readonly letters

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.accounts = new Accounts(services)
    this.contacts = new Contacts(services, this.accounts)
    this.letters = new Records<Letter>(db, 'mail-letter', { isUnlimited: true })
    this.records = new Records<Mail>(db, 'mail', {
      fields: ['letterId', 'subject', 'fromAddr', 'receiveAddr', 'emailUserId', 'emailType'],
      // Unread mails have their own role in the `people` index, so that they load fast even from a full inbox.
      people: ({ createId: person, boxType, readed }) =>
        [...new Set([roleOf({ boxType }), roleOf({ boxType, readed })])].map(role => ({ person, role })),
      omittedFields: ['attachment'],
      isUnlimited: true,
      searchTexts: ({ subject, fromAddr, receiveAddr, beginning }) => [
        subject,
        fromAddr,
        receiveAddr,
        beginning,
      ],
    })
    const isOwn = ({ createId }: Stored<Mail>, { userId }: SessionUser) => createId === userId
    access.add('mail', { find: id => this.records.get(id), read: isOwn, change: isOwn, comment: () => false })
    jobQueue.on('mail delivery', subject => this.deliver(subject))
    jobQueue.on('mail letter', id => {
      if (!this.records.count({ where: { letterId: id } })) this.letters.remove(id)
    })
    services.search.add('邮件', {
      records: this.records,
      readable: ({ userId }) => ({ people: { person: userId } }),
    })
  }

  list({ userId }: SessionUser, { searchValue, emailUserId, emailType, ...query }: MailsQuery) {
    const contains = { contains: searchValue }
    const { list, total } = this.records.page(query, {
      people: { person: userId, role: roleOf(query) },
      where: { emailUserId, emailType },
      any: searchValue
        ? [{ subject: contains }, { fromAddr: contains }, { receiveAddr: contains }]
        : undefined,
    })
    return { list: list.map(mail => this.toListItem(mail)), total }
  }

  private toListItem({ id, createdAt, ...mail }: Stored<Mail>) {
    const createTime = formatDate(createdAt)
    return {
      id,
      emailUserId: mail.emailUserId,
      emailType: mail.emailType,
      emailAddress: mail.emailAddress,
      fromAddr: mail.fromAddr,
      receiveAddr: mail.receiveAddr,
      subject: mail.subject,
      boxType: mail.boxType,
      readed: mail.readed,
      sendStatus: mail.sendStatus,
      createTime,
      sendDate: mail.boxType ? createTime : '',
    }
  }

  countUnread = ({ userId }: SessionUser) =>
    this.records.count({ people: { person: userId, role: 'unread' } })

  private findOwn({ userId }: SessionUser, id: string) {
    const mail = this.records.get(id)
    if (mail?.createId !== userId) throw mailNotFound()
    return mail
  }

  /** `server` is the address for links to the attachments. */
  get(user: SessionUser, id: string, server: string): EmailInfo {
    const mail = this.findOwn(user, id)
    const { content, carbonAddr } = this.letters.get(mail.letterId)!
    const attachment = mail.attachment
      .split(',')
      .map(path => path && server + path)
      .join()
    return { ...this.toListItem(mail), content, carbonAddr, attachment, missingAddr: mail.missingAddr }
  }

  markRead(user: SessionUser, id: string) {
    if (!this.findOwn(user, id).readed) this.records.change(id, { readed: 1 })
  }

  /** Ignores mails that no longer exist. */
  remove({ userId }: SessionUser, ids: string[]) {
    for (const { id, letterId } of this.records.list({ ownerId: userId, where: { id: ids } })) {
      this.records.remove(id)
      // Runs after all pending deliveries, which still need the letter.
      this.services.jobQueue.enqueueLast('mail letter', letterId)
    }
  }

  /** Sends a mail, or stores it as a draft. */
  save(user: SessionUser, { boxType, emailUserId, ...form }: MailForm): SavedMail {
    const account = this.accounts.findOwn(user, emailUserId)
    const envelope = {
      ...form,
      fromAddr: account.emailAddress,
      beginning: beginningOf(form.content),
    }
    const metadata = { companyId: user.companyId, ownerId: user.userId, createdAt: this.services.now() }
    if (!boxType) {
      const { id } = this.letters.insert(envelope, metadata)
      return { id: this.saveCopy(id, envelope, account, { boxType, readed: 1 }, metadata.createdAt) }
    }

    if (!account.status) throw new Refused('该邮箱账号已禁用，无法发送邮件')
    const to = [form.receiveAddr, form.carbonAddr].flatMap(splitAddresses).map(bareAddress)
    const addresses = [...new Map(to.map(address => [address.toLowerCase(), address])).values()]
    if (!splitAddresses(form.receiveAddr).length) throw new Refused('请填写收件人')
    if (addresses.length > maxRecipients) throw new Refused(`收件人和抄送人不能超过${maxRecipients}个`)
    const recipientAccounts = this.accounts.records.list({
      where: { address: addresses.map(address => address.toLowerCase()) },
    })
    const existingAddresses = new Set(recipientAccounts.map(({ address }) => address))
    const knownAddresses = addresses.filter(address => existingAddresses.has(address.toLowerCase()))
    const missingAddr = addresses.filter(address => !knownAddresses.includes(address)).join()

    // Users choose their own names. These must not look like another address, or reverse the text that follows.
    const name = user.nickName.replace(/[<>@\p{Bidi_Control}]/gu, ' ')
    const letter = { ...envelope, fromAddr: `${name} <${account.emailAddress}>` }
    const { id } = this.letters.insert(letter, metadata)
    this.services.jobQueue.enqueueAll(
      'mail delivery',
      recipientAccounts.map(recipient => `${id} ${recipient.id}`),
    )
    this.contacts.addRecent(user, knownAddresses)
    const state = { boxType, readed: 1, sendStatus: Number(!missingAddr), missingAddr } as const
    return {
      id: this.saveCopy(id, envelope, account, state, metadata.createdAt),
      missingAddr,
      reached: knownAddresses.length > 0,
    }
  }

  /** For resubmitted forms. Refuses once the mail was sent. */
  resubmit(user: SessionUser, id: string, form: MailForm) {
    if (this.records.get(id)?.boxType !== 0) throw savedAlready()
    this.remove(user, [id])
    return this.save(user, form)
  }

  /** Cached: reading a long letter for each of hundreds of recipients would take a minute. */
  private letterInDelivery?: Stored<Letter>

  private deliver(subject: string) {
    const [letterId, accountId] = subject.split(' ')
    const account = this.accounts.records.get(accountId)
    if (this.letterInDelivery?.id !== letterId) this.letterInDelivery = this.letters.get(letterId)
    const letter = this.letterInDelivery
    if (account && letter)
      this.saveCopy(letterId, letter, account, { boxType: 2, readed: 0 }, letter.createdAt)
  }

  private saveCopy(
    letterId: string,
    { subject, fromAddr, receiveAddr, attachment, beginning }: Envelope,
    { id: emailUserId, emailType, emailAddress, companyId, createId }: Stored<Account>,
    state: Pick<Mail, 'boxType' | 'readed' | 'sendStatus' | 'missingAddr'>,
    createdAt: number,
  ) {
    const envelope = { subject, fromAddr, receiveAddr, attachment, beginning }
    return this.records.insert(
      { letterId, ...envelope, emailUserId, emailType, emailAddress, ...state },
      { companyId, ownerId: createId, createdAt },
    ).id
  }
}

export const mailsOf = defineDomain(services => new Mails(services))
