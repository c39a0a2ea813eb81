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

/** What a list shows of a mail. */
interface Envelope {
  subject: string
  fromAddr: string
  receiveAddr: string
  /** Stored paths, joined by ",". */
  attachment: string
  /** Of the text, for searches. */
  beginning: string
}

/** What all copies of a mail share: it goes with the last of them. */
interface Letter extends Envelope {
  carbonAddr: string
  content: string
}

/** Somebody's copy. */
interface Mail
  extends Envelope, Pick<EmailInfo, 'boxType' | 'readed' | 'emailUserId' | 'emailType' | 'emailAddress'> {
  letterId: string
  sendStatus?: number
  /** Of a sent mail: the addresses that nobody has, joined by ",". */
  missingAddr?: string
}

const mostReceivers = 500

/** The first words of a text. */
const beginningOf = (html: string) => textOfHtml(html.slice(0, 20_000)).slice(0, 2000)

const missingMail = () => new Refused('该邮件不存在或已删除')

const roleOf = ({ boxType, readed }: { boxType: number; readed?: number }) =>
  boxType === 2 ? (readed === undefined ? 'inbox' : readed ? 'read' : 'unread') : boxType ? 'sent' : 'draft'

/** The mail platform: it delivers between the accounts that people have bound here. */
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
      // By roles a page of the unread ones comes as fast from a full inbox as from a new one.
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
    return { list: list.map(mail => this.shown(mail)), total }
  }

  private shown({ id, createdAt, ...mail }: Stored<Mail>) {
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

  private own({ userId }: SessionUser, id: string) {
    const mail = this.records.get(id)
    if (mail?.createId !== userId) throw missingMail()
    return mail
  }

  /** `server` is the address under which the reader reaches the files. */
  get(user: SessionUser, id: string, server: string): EmailInfo {
    const mail = this.own(user, id)
    const { content, carbonAddr } = this.letters.get(mail.letterId)!
    const attachment = mail.attachment
      .split(',')
      .map(path => path && server + path)
      .join()
    return { ...this.shown(mail), content, carbonAddr, attachment, missingAddr: mail.missingAddr }
  }

  markRead(user: SessionUser, id: string) {
    if (!this.own(user, id).readed) this.records.change(id, { readed: 1 })
  }

  /** What is gone already counts as deleted. */
  remove({ userId }: SessionUser, ids: string[]) {
    for (const { id, letterId } of this.records.list({ ownerId: userId, where: { id: ids } })) {
      this.records.remove(id)
      // Behind what is still to be delivered.
      this.services.jobQueue.enqueueLast('mail letter', letterId)
    }
  }

  /** Sends a mail, or keeps it as a draft. */
  save(user: SessionUser, { boxType, emailUserId, ...form }: MailForm): SavedMail {
    const account = this.accounts.own(user, emailUserId)
    const written = {
      ...form,
      fromAddr: account.emailAddress,
      beginning: beginningOf(form.content),
    }
    const scope = { companyId: user.companyId, ownerId: user.userId, createdAt: this.services.now() }
    if (!boxType) {
      const { id } = this.letters.insert(written, scope)
      return { id: this.keep(id, written, account, { boxType, readed: 1 }, scope.createdAt) }
    }

    if (!account.status) throw new Refused('该邮箱账号已禁用，无法发送邮件')
    const to = [form.receiveAddr, form.carbonAddr].flatMap(splitAddresses).map(bareAddress)
    const addresses = [...new Map(to.map(address => [address.toLowerCase(), address])).values()]
    if (!splitAddresses(form.receiveAddr).length) throw new Refused('请填写收件人')
    if (addresses.length > mostReceivers) throw new Refused(`收件人和抄送人不能超过${mostReceivers}个`)
    const receivers = this.accounts.records.list({
      where: { address: addresses.map(address => address.toLowerCase()) },
    })
    const found = new Set(receivers.map(({ address }) => address))
    const known = addresses.filter(address => found.has(address.toLowerCase()))
    const missingAddr = addresses.filter(address => !known.includes(address)).join()

    // People choose their names when they register: one must not read like somebody else's address, nor have the
    // address behind it read from right to left.
    const name = user.nickName.replace(/[<>@\p{Bidi_Control}]/gu, ' ')
    const letter = { ...written, fromAddr: `${name} <${account.emailAddress}>` }
    const { id } = this.letters.insert(letter, scope)
    this.services.jobQueue.enqueueAll(
      'mail delivery',
      receivers.map(receiver => `${id} ${receiver.id}`),
    )
    this.contacts.addRecent(user, known)
    const state = { boxType, readed: 1, sendStatus: Number(!missingAddr), missingAddr } as const
    return {
      id: this.keep(id, written, account, state, scope.createdAt),
      missingAddr,
      reached: known.length > 0,
    }
  }

  /** Saved once more with another text, since the answer got lost. What has gone out stays as it is. */
  resubmit(user: SessionUser, id: string, form: MailForm) {
    if (this.records.get(id)?.boxType !== 0) throw savedAlready()
    this.remove(user, [id])
    return this.save(user, form)
  }

  /** What is being delivered: read for each of hundreds of receivers, a long letter would take a minute. */
  private underway?: Stored<Letter>

  private deliver(subject: string) {
    const [letterId, accountId] = subject.split(' ')
    const account = this.accounts.records.get(accountId)
    if (this.underway?.id !== letterId) this.underway = this.letters.get(letterId)
    const letter = this.underway
    if (account && letter) this.keep(letterId, letter, account, { boxType: 2, readed: 0 }, letter.createdAt)
  }

  private keep(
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
