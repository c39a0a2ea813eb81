import { pinyin } from 'pinyin-pro'
import type { Page } from '../src/api/records/common'
import type { FoundUser, OrganizationNode } from '../src/api/records/people'
import type { SessionUser } from '../src/api/records/session'
import { parseUserCode } from '../src/app/people/organization'
import { yieldIfNeeded } from '../src/app/timing'
import { isPhoneNumber, normalizePhoneNumber } from '../src/features/sign-in/rules'
import type { Base } from './base'
import { Refused } from './http/refused'
import { Records, type Filter, type PageQuery, type Stored } from './storage/records'

interface Company {
  companyCode: string
  companyName: string
  industry?: string
  creditCode?: string
}

interface Department {
  name: string
  parentId?: string
}

/** A person with a phone number. One password opens their accounts in all companies. */
interface Person {
  name: string
  phonenumber: string
  avatar: string
  password: string
  /** Id of the WeChat account with which the person signs in. */
  weChatId?: string
}

/** A person's account in a company. Its id is the `userId`. */
export interface Account {
  personId: string
  userName: string
  nickName: string
  deptId: string
  postName: string
  superiorId?: string
  /** Whether the person has left the company. The name stays on their records. */
  gone?: boolean
  /** Somebody from outside the company, who can chat but is no colleague. */
  visitor?: boolean
  /** The `userId` of the colleague whose share code brought the visitor. */
  sharedBy?: string
  isSysAdmin?: boolean
  isAdmin?: boolean
  /** Permissions for articles, one bit each. Without a value everything is allowed. */
  knowledgePermissions?: number
}

/** Converts a user for lists of people. There, `userName` is the nickname, not the name of the account. */
export const foundUser = (user: SessionUser): FoundUser => ({
  userId: user.userId,
  userCode: user.userCode,
  userName: user.nickName,
  nickName: user.nickName,
  avatar: user.avatar,
  companyCode: user.companyCode,
  companyName: user.company?.companyName,
})

/** Code of the company with the sample data. */
export const sampleCompany = 'CG'

/** Shown behind the names of people who have left. */
const formerEmployeeSuffix = '（已离职）'

/** Returns `compute` with a cache. */
export function memoize<Value>(compute: (key: string) => Value) {
  const cache = new Map<string, Value>()
  return (key: string) => {
    if (!cache.has(key)) cache.set(key, compute(key))
    return cache.get(key)!
  }
}

export function groupBy<Item, Key>(items: Item[], keyOf: (item: Item) => Key) {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const group = groups.get(keyOf(item))
    if (group) group.push(item)
    else groups.set(keyOf(item), [item])
  }
  return groups
}

/** Returns pinyin such as "zhaozixuan", so that people can be found with a Latin keyboard. */
const pinyinOf = memoize(name =>
  pinyin(name, { toneType: 'none', separator: '', surname: 'head', nonZh: 'consecutive' }),
)

const personNode = (user: SessionUser, parentId: string): OrganizationNode => ({
  id: user.userId,
  name: user.nickName,
  type: 3,
  parentId,
  code: user.userCode,
  userCode: user.userCode,
  nickName: user.nickName,
  pinyin: pinyinOf(user.nickName),
  userName: user.userName,
  avatar: user.avatar,
  phonenumber: user.phonenumber,
  postName: user.postName,
})

export class People {
  readonly companies
  readonly departments
  readonly persons
  readonly accounts
  /** Companies for which `preloadTree` has run, with the value of `changes` at that time. */
  private readonly preloadedTrees = new Map<string, number>()

  /** Cache of users, emptied after each change: names and pictures of thousands are needed again and again. */
  private cache = { changes: -1, users: new Map<string, SessionUser>() }

  constructor(private readonly base: Pick<Base, 'db'>) {
    const { db } = base
    this.companies = new Records<Company>(db, 'company', { fields: ['companyCode', 'companyName'] })
    this.departments = new Records<Department>(db, 'department', { fields: ['parentId'] })
    this.persons = new Records<Person>(db, 'person', { fields: ['phonenumber', 'weChatId'] })
    this.accounts = new Records<Account>(db, 'account', {
      fields: ['userName', 'personId', 'superiorId', 'sharedBy', 'gone', 'visitor', 'postName', 'nickName'],
    })
  }

  /** Rises with each change of a company, a department, a person or an account. */
  get changes() {
    const { companies, departments, persons, accounts } = this
    return [companies, departments, persons, accounts].reduce((sum, { changes }) => sum + changes, 0)
  }

  user = (userId: string): SessionUser | undefined => this.users([userId])[0]

  /** The display name. For people who have left it ends in “（已离职）”. */
  nameOf = (userId: string) => this.user(userId)?.nickName ?? ''

  /** Returns the users with these ids, in the same order. Unknown ids are left out. */
  users(userIds: string[]) {
    const { changes } = this
    if (this.cache.changes !== changes) this.cache = { changes, users: new Map() }
    const ids = [...new Set(userIds)]
    const missing = ids.filter(id => !this.cache.users.has(id))
    const users = new Map(this.usersOf(this.accounts.getMany(missing)).map(user => [user.userId, user]))
    // Users that were read in a transaction are not cached, since it may be rolled back.
    if (!this.base.db.inTransaction)
      for (const user of users.values()) this.cache.users.set(user.userId, Object.freeze(user))
    return ids.flatMap(id => this.cache.users.get(id) ?? users.get(id) ?? [])
  }

  usersById = (userIds: string[]) => new Map(this.users(userIds).map(user => [user.userId, user]))

  /** Returns the chat accounts of users. For those in the first user's company, only the ids are read. */
  chatAccounts(userIds: string[]) {
    const ids = [...new Set(userIds)]
    const companyId = ids.length > 1 && this.accounts.get(ids[0])?.companyId
    if (!companyId) return this.users(ids).map(({ userCode }) => userCode)
    const { companyCode } = this.companies.get(companyId)!
    // Counting the ids takes half as long as reading them.
    const isOneCompany = this.accounts.count({ companyId, where: { id: ids } }) === ids.length
    const companyUserIds = new Set(isOneCompany ? ids : this.accounts.ids({ companyId, where: { id: ids } }))
    const otherUsers = this.users(ids.filter(userId => !companyUserIds.has(userId)))
    return [
      ...[...companyUserIds].map(userId => `${companyCode}-${userId}`),
      ...otherUsers.map(({ userCode }) => userCode),
    ]
  }

  byUserName(userName: string) {
    const account = this.accounts.find({ where: { userName } })
    if (!account) throw new Error(`Nobody is called ${userName}`)
    return this.user(account.id)!
  }

  /**
   * Whether to create samples for a company: only for the sample company, and while nobody has left. Old databases
   * lack some people.
   */
  hasSamplePeople = (companyId: string) =>
    this.companies.get(companyId)?.companyCode === sampleCompany &&
    !!this.accounts.find({ companyId, where: { userName: 'gaoyh' } }) &&
    !this.accounts.find({ where: { gone: true } })

  /** Reads all persons together, and each company and department once. */
  private usersOf(accounts: Stored<Account>[]): SessionUser[] {
    const ids = accounts.map(({ personId }) => personId)
    const persons = ids.length === 1 ? [this.persons.get(ids[0])!] : this.persons.getMany(ids)
    const personOf = new Map(persons.map(person => [person.id, person]))
    const companyOf = memoize(id => this.companies.get(id)!)
    const departmentOf = memoize(id => this.departments.get(id))
    return accounts.map(account => {
      const company = companyOf(account.companyId)
      const person = personOf.get(account.personId)!
      return {
        userId: account.id,
        userCode: `${company.companyCode}-${account.id}`,
        userName: account.userName,
        // Tells readers of old records why nobody answers.
        nickName: account.gone ? `${account.nickName}${formerEmployeeSuffix}` : account.nickName,
        avatar: person.avatar,
        phonenumber: person.phonenumber,
        companyId: company.id,
        companyCode: company.companyCode,
        postName: account.postName,
        dept: { deptId: account.deptId, deptName: departmentOf(account.deptId)?.name ?? '' },
        company: { companyId: company.id, companyName: company.companyName },
        isSysAdmin: account.isSysAdmin,
        isAdmin: account.isAdmin,
        hasLeft: account.gone,
      }
    })
  }

  byCode(userCode: string) {
    const user = this.user(parseUserCode(userCode).userId)
    return user?.userCode === userCode ? user : undefined
  }

  /** Whether a chat account still belongs to somebody. */
  isActive(userCode: string) {
    const user = this.byCode(userCode)
    return !!user && !this.accounts.get(user.userId)!.gone
  }

  /**
   * Returns the chat accounts that still belong to somebody, each once. Only reads ids, since there may be thousands.
   */
  activeCodes(userCodes: string[]) {
    const codes = [...new Set(userCodes)]
    const codesByCompany = groupBy(codes, code => parseUserCode(code).companyCode)
    const activeCodes = new Set(
      [...codesByCompany].flatMap(([companyCode, companyCodes]) => {
        const companyId = this.companies.find({ where: { companyCode } })?.id ?? ''
        const ids = companyCodes.map(code => parseUserCode(code).userId)
        return this.accounts
          .ids({ companyId, where: { id: ids, gone: false } })
          .map(id => `${companyCode}-${id}`)
      }),
    )
    return codes.filter(code => activeCodes.has(code))
  }

  /** Whether a user works in a company. Visitors and former employees don't. */
  isColleague(userId: string, companyId: string) {
    const account = this.accounts.get(userId)
    return account?.companyId === companyId && !account.gone && !account.visitor
  }

  /** Returns the colleague whose share code brought a visitor. Visitors find nobody else in lists. */
  hostsOf(userId: string) {
    const { sharedBy } = this.accounts.get(userId)!
    return sharedBy ? this.usersOf(this.activeAccounts({ where: { id: sharedBy } })) : []
  }

  areColleagues(userIds: string[], companyId: string) {
    const ids = [...new Set(userIds)]
    return this.accounts.count({ companyId, where: { id: ids, gone: false, visitor: false } }) === ids.length
  }

  /**
   * Refuses forms that name people who don't work in the company, or not any more. `label` is the label of the field.
   */
  checkColleagues(label: string, userIds: string[], companyId: string) {
    if (!this.areColleagues(userIds, companyId)) throw new Refused(`${label}中有人已离职，请重新选择`)
  }

  /** Returns the id of a node in the organization tree and the ids of all people below it. */
  idsUnderNode(nodeId: string, companyId: string) {
    const departments = this.departments.list({ companyId })
    const ids = new Set([nodeId])
    // The loop also visits ids that are added to the set, so it reaches departments at any depth.
    for (const id of ids)
      for (const department of departments) if (department.parentId === id) ids.add(department.id)
    const userIds = this.accounts.ids({
      companyId,
      where: nodeId === companyId ? {} : { deptId: [...ids] },
    })
    return [nodeId, ...userIds]
  }

  /** Returns those of `otherIds` whom the user can't find in lists. */
  idsHiddenFrom(userId: string, otherIds: string[]) {
    const { companyId, sharedBy } = this.accounts.get(userId)!
    const isColleague = this.isColleague(userId, companyId)
    if (isColleague && this.areColleagues(otherIds, companyId)) return []
    const possibleIds = isColleague ? otherIds : otherIds.filter(other => other === sharedBy)
    const visibleIds = new Set(
      this.accounts.ids({ companyId, where: { id: possibleIds, gone: false, visitor: false } }),
    )
    return otherIds.filter(other => !visibleIds.has(other))
  }

  inCompany = (companyId: string) => this.users(this.colleagueIds(companyId))

  private colleagueIds = (companyId: string) =>
    this.accounts.ids({ companyId, where: { gone: false, visitor: false }, isOldestFirst: true })

  /** Returns a page of the colleagues whose name contains `name`, or whose id is one of `otherIds`. */
  page(companyId: string, query: PageQuery, name = '', otherIds: string[] = []): Page<SessionUser> {
    const { list, total } = this.accounts.page(query, {
      companyId,
      where: { gone: false, visitor: false },
      any: [{ nickName: { contains: name } }, { id: otherIds }],
      isOldestFirst: true,
    })
    return { list: this.usersOf(list), total }
  }

  visitorsOf(companyId: string) {
    return this.usersOf(this.activeAccounts({ companyId, where: { visitor: true } }))
  }

  /** Returns the visitors who came with the user's share code. */
  customersOf(userId: string) {
    return this.usersOf(this.activeAccounts({ where: { sharedBy: userId } }))
  }

  private activeAccounts({ where, ...filter }: Filter<Account>) {
    return this.accounts.list({ ...filter, where: { ...where, gone: false }, isOldestFirst: true })
  }

  accountsOf(personId: string) {
    return this.activeAccounts({ where: { personId } })
  }

  /** Returns the codes of all companies in which the person with this account works. */
  companyCodesOf(userId: string) {
    const { personId } = this.accounts.get(userId)!
    return this.accountsOf(personId)
      .filter(({ visitor }) => !visitor)
      .map(({ companyId }) => this.companies.get(companyId)!.companyCode)
  }

  accountsOfPhone(phonenumber: string) {
    return this.activeAccounts({ where: { personId: this.persons.ids({ where: { phonenumber } }) } })
  }

  /**
   * Returns the accounts for a phone number or an account name. Phone numbers come first, so that an account whose
   * name is a phone number can't hide the accounts of that number.
   */
  accountsNamed(name: string) {
    const byPhone = this.accountsOfPhone(name)
    const found = byPhone.length ? byPhone : this.activeAccounts({ where: { userName: name } })
    const number = normalizePhoneNumber(name)
    return found.length || !isPhoneNumber(number) ? found : this.accountsOfPhone(number)
  }

  superiorsOf(userId: string): SessionUser[] {
    const superiorId = this.accounts.get(userId)?.superiorId
    return superiorId ? [this.user(superiorId)!] : []
  }

  subordinatesOf(userId: string) {
    return this.usersOf(this.activeAccounts({ where: { superiorId: userId } }))
  }

  /** Returns the colleague with this job title. If there are several, the one with the oldest account. */
  colleagueWithPost(companyId: string, postName: string): SessionUser | undefined {
    return this.usersOf(this.activeAccounts({ companyId, where: { postName, visitor: false } }))[0]
  }

  /** Makes the colleague with the oldest account the system administrator, if a company has none. */
  appointAdministrator(companyId: string) {
    const isColleague = { gone: false, visitor: false }
    if (this.accounts.find({ companyId, where: { ...isColleague, isSysAdmin: true } })) return
    const oldestAccount = this.accounts.find({ companyId, where: isColleague, isOldestFirst: true })
    if (oldestAccount) this.accounts.change(oldestAccount.id, { isSysAdmin: true })
  }

  /** Returns the superior of a leaver, or else the system administrator. */
  successorIdOf(leaverId: string) {
    const { superiorId = '', companyId } = this.accounts.get(leaverId)!
    if (this.isColleague(superiorId, companyId)) return superiorId
    return this.accounts.ids({
      companyId,
      where: { gone: false, visitor: false, isSysAdmin: true },
    })[0] as string | undefined
  }

  /** Returns the user's own id, or the successor's if the user has left. */
  selfOrSuccessorId = (userId: string) =>
    this.accounts.get(userId)?.gone ? this.successorIdOf(userId) : userId

  private readonly leaveHandlers: ((userId: string) => void)[] = []
  onLeave(handler: (userId: string) => void) {
    this.leaveHandlers.push(handler)
  }

  /** Marks an account as `gone`. Its subordinates, including former employees, are assigned to its superior. */
  leave(userId: string) {
    const { superiorId, companyId } = this.accounts.get(userId)!
    for (const { id } of this.accounts.list({ where: { superiorId: userId } }))
      this.accounts.change(id, { superiorId })
    this.accounts.change(userId, { gone: true })
    this.appointAdministrator(companyId)
    for (const handle of this.leaveHandlers) handle(userId)
  }

  /**
   * Caches the people of a company with their pinyin, so that `tree` is quick. This takes half a second for 5,000
   * people, and other requests run in between.
   */
  async preloadTree(companyId: string) {
    const { changes } = this
    if (this.preloadedTrees.get(companyId) === changes) return
    const ids = this.colleagueIds(companyId)
    for (let start = 0; start < ids.length; start += 100) {
      for (const { nickName } of this.users(ids.slice(start, start + 100))) {
        pinyinOf(nickName)
        await yieldIfNeeded(2)
      }
    }
    this.preloadedTrees.set(companyId, changes)
  }

  /** Returns the organization tree of a company. People are leaves with `type` 3. */
  tree(companyId: string) {
    const departments = this.departments.list({ companyId, isOldestFirst: true })
    const peopleOf = groupBy(this.inCompany(companyId), user => user.dept?.deptId ?? '')
    const departmentsOf = groupBy(departments, department => department.parentId)
    const childrenOf = (parentId: string | undefined): OrganizationNode[] => [
      ...(peopleOf.get(parentId ?? '') ?? []).map(user => personNode(user, parentId ?? companyId)),
      ...(departmentsOf.get(parentId) ?? []).map(department => ({
        id: department.id,
        name: department.name,
        type: 2 as const,
        parentId: parentId ?? companyId,
        code: department.id,
        sysDeptInfo: childrenOf(department.id),
      })),
    ]
    return this.companyNode(companyId, childrenOf(undefined))
  }

  /**
   * Returns a visitor's organization tree: only the colleague whose share code brought them, without departments.
   * Guests, who may be anybody, get no phone number, which may also be the account name.
   */
  visitorTree(userId: string, isGuest = false) {
    const { companyId } = this.accounts.get(userId)!
    return this.companyNode(
      companyId,
      this.hostsOf(userId).map(user => ({
        ...personNode(user, companyId),
        ...(isGuest && { phonenumber: '', userName: '' }),
      })),
    )
  }

  private companyNode(companyId: string, sysDeptInfo: OrganizationNode[]): OrganizationNode[] {
    const { id, companyName, companyCode } = this.companies.get(companyId)!
    return [{ id, name: companyName, type: 1, code: companyCode, sysDeptInfo }]
  }
}
