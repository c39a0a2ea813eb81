import type { EmailAccount } from '../../src/api/records/mail'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { Records, type Stored } from '../storage/records'
import type { Services } from '../services'
import { companyMailType, platforms } from './platforms'
import type { AccountForm, AccountsQuery } from './requests'

export interface Account extends Pick<EmailAccount, 'emailType' | 'emailAddress' | 'status'> {
  /** The address in lowercase, for comparisons. */
  address: string
}

const domainOf = (address: string) => address.slice(address.lastIndexOf('@') + 1)

const showAccount = (
  { id, emailType, emailAddress, status }: Stored<Account>,
  { nickName: createBy }: SessionUser,
): EmailAccount => ({ id, emailType, emailAddress, status, createBy })

export class Accounts {
  readonly records
  /** Domains of companies with their own mail. They stay when the last account is removed. */
  private readonly domains

  constructor(private readonly services: Services) {
    this.domains = new Records<{ domain: string }>(services.db, 'mail-domain', { fields: ['domain'] })
    this.records = new Records<Account>(services.db, 'mail-account', {
      fields: ['address', 'status', 'emailType'],
    })
    services.people.onLeave(userId => {
      for (const { id } of this.records.list({ ownerId: userId })) this.records.remove(id)
    })
  }

  findOwn({ userId }: SessionUser, id: string) {
    const account = this.records.get(id)
    if (account?.createId !== userId) throw new Refused('该邮箱账号不存在或已删除')
    return account
  }

  get = (user: SessionUser, id: string) => showAccount(this.findOwn(user, id), user)

  page(user: SessionUser, { searchValue, ...query }: AccountsQuery) {
    const { list, total } = this.records.page(query, {
      ownerId: user.userId,
      where: { emailAddress: { contains: searchValue } },
    })
    return { list: list.map(account => showAccount(account, user)), total }
  }

  all = (user: SessionUser) =>
    this.records.list({ ownerId: user.userId }).map(({ id, emailAddress }) => ({ id, emailAddress }))

  /** Accounts that the user can send from. The first one is the default. */
  senders = (user: SessionUser) =>
    this.records
      .list({ ownerId: user.userId, where: { status: 1 }, isOldestFirst: true })
      .map(account => showAccount(account, user))

  /** Saving an account also enables it. */
  save(user: SessionUser, { emailType, emailAddress }: AccountForm, id?: string) {
    if (id) this.findOwn(user, id)
    if (!platforms.some(platform => platform.emailType === emailType)) throw new Refused('请选择邮箱类型')
    const address = emailAddress.toLowerCase()
    const existing = this.records.find({ where: { address } })
    if (existing && existing.id !== id) throw new Refused('该邮箱地址已被绑定')
    const account: Account = { emailType, emailAddress, address, status: 1 }
    if (this.belongsToOther(user, account)) throw new Refused('该地址属于其他同事')
    if (id) this.records.change(id, account)
    else id = this.records.insert(account, { companyId: user.companyId, ownerId: user.userId }).id
    if (emailType === companyMailType) this.addDomain(user.companyId, address)
    return id
  }

  addDomain(companyId: string, address: string) {
    const domain = domainOf(address)
    if (!this.domains.count({ companyId, where: { domain } })) this.domains.insert({ domain }, { companyId })
  }

  /**
   * Whether the address consists of another user's `userName` and their company's domain. People who have left keep
   * their address, since a new owner would get their mail.
   */
  private belongsToOther(user: SessionUser, { address, emailType }: Account) {
    const name = address.slice(0, address.lastIndexOf('@'))
    const hasCompanyMail = (companyId: string) =>
      (emailType === companyMailType && companyId === user.companyId) ||
      this.domains.count({ companyId, where: { domain: domainOf(address) } }) > 0
    return this.services.people.accounts
      .list({ where: { userName: { contains: name } } })
      .some(
        ({ id, userName, companyId }) =>
          id !== user.userId && userName.toLowerCase() === name && hasCompanyMail(companyId),
      )
  }

  setStatus(user: SessionUser, id: string, status: 0 | 1) {
    this.findOwn(user, id)
    this.records.change(id, { status })
  }

  /** The mails of the account stay. */
  remove(user: SessionUser, id: string) {
    this.findOwn(user, id)
    this.records.remove(id)
  }
}
