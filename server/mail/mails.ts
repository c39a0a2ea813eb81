import type { EmailAccount, EmailContactGroup, EmailInfo } from '../../src/api/records/mail'
import type { OrganizationNode } from '../../src/api/records/people'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { bareAddress, splitAddresses } from '../../src/app/mailAddresses'
import { Refused } from '../answers'
import { Records, type Stored } from '../records'
import { textOfHtml } from '../search'
import { domain, type Services } from '../services'
import { platforms } from './platforms'
import type { AccountForm, AccountsQuery, MailForm, MailsQuery } from './requests'

interface Account extends Pick<EmailAccount, 'emailType' | 'emailAddress' | 'status'> {
  /** The address in small letters: it is one address however it is written. */
  address: string
}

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
}

const mostReceivers = 500
const mostRecent = 20

/** The first words of a text, without its style sheets. */
const beginningOf = (html: string) =>
  textOfHtml(html.slice(0, 20_000).replace(/<style\b[^]*?(<\/style>|$)/gi, '')).slice(0, 2000)

const missingMail = () => new Refused('该邮件不存在或已删除')
const missingAccount = () => new Refused('该邮箱账号不存在或已删除')

const roleOf = ({ boxType, readed }: { boxType: number; readed?: number }) =>
  boxType === 2 ? (readed === undefined ? 'inbox' : readed ? 'read' : 'unread') : boxType ? 'sent' : 'draft'

/** The mail platform: it delivers between the accounts that people have bound here. */
export class Mails {
  readonly records
  private readonly letters
  private readonly accounts
  private readonly recent

  constructor(private readonly services: Services) {
    const { db, people, access, agenda } = services
    this.accounts = new Records<Account>(db, 'mail-account', {
      fields: ['address', 'status', 'emailType'],
    })
    this.letters = new Records<Letter>(db, 'mail-letter')
    /** Whom somebody has written to, the last first. */
    this.recent = new Records<{ addresses: string[] }>(db, 'mail-contacts')
    this.records = new Records<Mail>(db, 'mail', {
      fields: ['letterId', 'subject', 'fromAddr', 'receiveAddr', 'emailUserId', 'emailType'],
      // By roles a page of the unread ones comes as fast from a full inbox as from a new one.
      people: ({ createId: person, boxType, readed }) =>
        [...new Set([roleOf({ boxType }), roleOf({ boxType, readed })])].map(role => ({ person, role })),
      texts: ({ subject, fromAddr, receiveAddr, beginning }) => [subject, fromAddr, receiveAddr, beginning],
    })
    const isOwn = ({ createId }: Stored<Mail>, { userId }: SessionUser) => createId === userId
    access.add('mail', { find: id => this.records.get(id), read: isOwn, change: isOwn, comment: () => false })
    agenda.on('mail delivery', subject => this.deliver(subject))
    agenda.on('mail letter', id => {
      if (!this.records.count({ where: { letterId: id } })) this.letters.remove(id)
    })
    people.onLeave(userId => {
      for (const { id } of this.accounts.list({ owner: userId })) this.accounts.remove(id)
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
  open(user: SessionUser, id: string, server: string): EmailInfo {
    const mail = this.own(user, id)
    const { content, carbonAddr } = this.letters.get(mail.letterId)!
    const attachment = mail.attachment
      .split(',')
      .map(path => path && server + path)
      .join()
    return { ...this.shown(mail), content, carbonAddr, attachment }
  }

  markRead(user: SessionUser, id: string) {
    if (!this.own(user, id).readed) this.records.change(id, { readed: 1 })
  }

  /** What is gone already counts as deleted. */
  remove({ userId }: SessionUser, ids: string[]) {
    for (const { id, letterId } of this.records.list({ owner: userId, where: { id: ids } })) {
      this.records.remove(id)
      // Behind what is still to be delivered.
      this.services.agenda.set('mail letter', letterId, this.services.now())
    }
  }

  /** Sends a mail, or keeps it as a draft. */
  save(user: SessionUser, { boxType, emailUserId, ...form }: MailForm) {
    const account = this.ownAccount(user, emailUserId)
    const written = {
      ...form,
      fromAddr: account.emailAddress,
      beginning: beginningOf(form.content),
    }
    const scope = { company: user.companyId, owner: user.userId, at: this.services.now() }
    if (!boxType) {
      const { id } = this.letters.insert(written, scope)
      return this.keep(id, written, account, { boxType, readed: 1 }, scope.at)
    }

    if (!account.status) throw new Refused('该邮箱账号已禁用，无法发送邮件')
    const to = [form.receiveAddr, form.carbonAddr].flatMap(splitAddresses).map(bareAddress)
    const addresses = [...new Map(to.map(address => [address.toLowerCase(), address])).entries()]
    if (!splitAddresses(form.receiveAddr).length) throw new Refused('请填写收件人')
    if (addresses.length > mostReceivers) throw new Refused(`收件人和抄送人不能超过${mostReceivers}个`)
    const receivers = this.accounts.list({ where: { address: addresses.map(([address]) => address) } })

    const letter = { ...written, fromAddr: `${user.nickName} <${account.emailAddress}>` }
    const { id } = this.letters.insert(letter, scope)
    this.services.agenda.forEach(
      'mail delivery',
      receivers.map(receiver => `${id} ${receiver.id}`),
    )
    this.noteRecent(
      user,
      addresses.map(([, address]) => address),
    )
    const sendStatus = Number(receivers.length === addresses.length)
    return this.keep(id, written, account, { boxType, readed: 1, sendStatus }, scope.at)
  }

  /** What is being delivered: read for each of hundreds of receivers, a long letter would take a minute. */
  private underway?: Stored<Letter>

  private deliver(subject: string) {
    const [letterId, accountId] = subject.split(' ')
    const account = this.accounts.get(accountId)
    if (this.underway?.id !== letterId) this.underway = this.letters.get(letterId)
    const letter = this.underway
    if (account && letter) this.keep(letterId, letter, account, { boxType: 2, readed: 0 }, letter.createdAt)
  }

  private keep(
    letterId: string,
    { subject, fromAddr, receiveAddr, attachment, beginning }: Envelope,
    { id: emailUserId, emailType, emailAddress, companyId, createId }: Stored<Account>,
    state: Pick<Mail, 'boxType' | 'readed' | 'sendStatus'>,
    at: number,
  ) {
    const envelope = { subject, fromAddr, receiveAddr, attachment, beginning }
    return this.records.insert(
      { letterId, ...envelope, emailUserId, emailType, emailAddress, ...state },
      { company: companyId, owner: createId, at },
    ).id
  }

  private noteRecent({ userId: owner, companyId: company }: SessionUser, addresses: string[]) {
    const known = this.recent.find({ owner })
    const isNew = (address: string) => !addresses.some(other => other.toLowerCase() === address.toLowerCase())
    const all = [...addresses, ...(known?.addresses.filter(isNew) ?? [])].slice(0, mostRecent)
    if (known) this.recent.change(known.id, { addresses: all })
    else this.recent.insert({ addresses: all }, { company, owner })
  }

  recentContacts = ({ userId }: SessionUser) =>
    (this.recent.find({ owner: userId })?.addresses ?? []).map(emailAddress => ({ emailAddress }))

  /** Rises when the contacts of companies are others. */
  get contactChanges() {
    return `${this.services.people.changes} ${this.accounts.changes}`
  }

  /** The people of an organisation tree, with the first address at which each takes part in the mail. */
  contactsIn([company]: OrganizationNode[]): EmailContactGroup[] {
    const accounts = this.accounts.list({ company: company.id, where: { status: 1 } })
    // The oldest comes last and stays.
    const emailOf = new Map(accounts.map(({ createId, emailAddress }) => [createId, emailAddress]))
    const groups: EmailContactGroup[] = []
    function add({ id, name, sysDeptInfo = [] }: OrganizationNode) {
      const people = sysDeptInfo.filter(({ type }) => type === 3)
      const childList = people.map(({ id, name }) => ({
        id,
        name,
        params: { email: emailOf.get(id) ?? '' },
      }))
      if (childList.length) groups.push({ id, name, childList })
      for (const node of sysDeptInfo) if (node.type !== 3) add(node)
    }
    add(company)
    return [{ id: company.id, name: company.name, childList: groups }]
  }

  private ownAccount({ userId }: SessionUser, id: string) {
    const account = this.accounts.get(id)
    if (account?.createId !== userId) throw missingAccount()
    return account
  }

  private shownAccount = (
    { id, emailType, emailAddress, status }: Stored<Account>,
    { nickName: createBy }: SessionUser,
  ): EmailAccount => ({ id, emailType, emailAddress, status, createBy })

  accountOf = (user: SessionUser, id: string) => this.shownAccount(this.ownAccount(user, id), user)

  accountsOf(user: SessionUser, { searchValue, ...query }: AccountsQuery) {
    const { list, total } = this.accounts.page(query, {
      owner: user.userId,
      where: { emailAddress: { contains: searchValue } },
    })
    return { list: list.map(account => this.shownAccount(account, user)), total }
  }

  allAccountsOf = (user: SessionUser) =>
    this.accounts.list({ owner: user.userId }).map(({ id, emailAddress }) => ({ id, emailAddress }))

  /** Those that somebody can send from: the first is the one that they usually do. */
  sendersOf = (user: SessionUser) =>
    this.accounts
      .list({ owner: user.userId, where: { status: 1 }, oldestFirst: true })
      .map(account => this.shownAccount(account, user))

  /** A saved account is enabled, whatever it was before. */
  saveAccount(user: SessionUser, { emailType, emailAddress }: AccountForm, id?: string) {
    if (id) this.ownAccount(user, id)
    if (!platforms.some(platform => platform.emailType === emailType)) throw new Refused('请选择邮箱类型')
    const address = emailAddress.toLowerCase()
    const known = this.accounts.find({ where: { address } })
    if (known && known.id !== id) throw new Refused('该邮箱地址已被绑定')
    const account: Account = { emailType, emailAddress, address, status: 1 }
    if (id) this.accounts.change(id, account)
    else id = this.accounts.insert(account, { company: user.companyId, owner: user.userId }).id
    return id
  }

  setStatus(user: SessionUser, id: string, status: 0 | 1) {
    this.ownAccount(user, id)
    this.accounts.change(id, { status })
  }

  /** The mails stay. */
  removeAccount(user: SessionUser, id: string) {
    this.ownAccount(user, id)
    this.accounts.remove(id)
  }
}

export const mailsOf = domain(services => new Mails(services))
