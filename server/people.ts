import { pinyin } from 'pinyin-pro'
import type { Page } from '../src/api/records/common'
import type { FoundUser, OrganizationNode } from '../src/api/records/people'
import type { SessionUser } from '../src/api/records/session'
import { partsOfCode } from '../src/app/organization'
import { breathe } from '../src/app/timing'
import { isPhoneNumber, phoneDigits } from '../src/features/sign-in/rules'
import type { Base } from './base'
import { Refused } from './refused'
import { Records, type Filter, type PageQuery, type Stored } from './records'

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

/** Someone with a phone. The one password opens the accounts that companies gave them. */
interface Person {
  name: string
  phonenumber: string
  avatar: string
  password: string
  /** The WeChat account that signs this person in. */
  weChatId?: string
}

/** A person's place in a company. Its id is the `userId`. */
export interface Account {
  personId: string
  userName: string
  nickName: string
  deptId: string
  postName: string
  /** The `userId` of the superior. */
  superiorId?: string
  /** The account was deleted. Its name stays on what the person did. */
  gone?: boolean
  /** A guest of the company: reachable in the chat, but no colleague. */
  visitor?: boolean
  /** The `userId` of the colleague whose share code brought the visitor. */
  sharedBy?: string
  isSysAdmin?: boolean
  isAdmin?: boolean
  /** What they may do with articles, one bit for each right; without it everything. */
  knowledgePermissions?: number
}

/** Someone in a list goes by the name that others use, not by that of the account. */
export const foundUser = (user: SessionUser): FoundUser => ({
  userId: user.userId,
  userCode: user.userCode,
  userName: user.nickName,
  nickName: user.nickName,
  avatar: user.avatar,
  companyCode: user.companyCode,
  companyName: user.company?.companyName,
})

/** The code of the company that the samples are about. */
export const sampleCompany = 'CG'

/** Behind the names of those who have left, wherever they are shown. */
const hasLeft = '（已离职）'

/** A function that calls `read` once for each key. */
export function remembering<Value>(read: (key: string) => Value) {
  const known = new Map<string, Value>()
  return (key: string) => {
    if (!known.has(key)) known.set(key, read(key))
    return known.get(key)!
  }
}

export function grouped<Item, Key>(items: Item[], keyOf: (item: Item) => Key) {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const group = groups.get(keyOf(item))
    if (group) group.push(item)
    else groups.set(keyOf(item), [item])
  }
  return groups
}

/** "zhaozixuan": searches find people by what is typed on a Latin keyboard. */
const inLatin = remembering(name =>
  pinyin(name, { toneType: 'none', separator: '', surname: 'head', nonZh: 'consecutive' }),
)

const leafOf = (user: SessionUser, parentId: string): OrganizationNode => ({
  id: user.userId,
  name: user.nickName,
  type: 3,
  parentId,
  code: user.userCode,
  userCode: user.userCode,
  nickName: user.nickName,
  pinyin: inLatin(user.nickName),
  userName: user.userName,
  avatar: user.avatar,
  phonenumber: user.phonenumber,
  postName: user.postName,
})

/** The companies, their departments and who works there. */
export class People {
  readonly companies
  readonly departments
  readonly persons
  readonly accounts
  /** Companies of which all people were read, and after which change. */
  private readonly whole = new Map<string, number>()

  /** Who was read since the last change: names and pictures of thousands are asked for again and again. */
  private known = { changes: -1, users: new Map<string, SessionUser>() }

  constructor(private readonly base: Pick<Base, 'db'>) {
    const { db } = base
    this.companies = new Records<Company>(db, 'company', { fields: ['companyCode', 'companyName'] })
    this.departments = new Records<Department>(db, 'department', { fields: ['parentId'] })
    this.persons = new Records<Person>(db, 'person', { fields: ['phonenumber', 'weChatId'] })
    this.accounts = new Records<Account>(db, 'account', {
      fields: ['userName', 'personId', 'superiorId', 'sharedBy', 'gone', 'visitor', 'postName', 'nickName'],
    })
  }

  /** Rises whenever somebody or something of a company changes. */
  get changes() {
    const { companies, departments, persons, accounts } = this
    return [companies, departments, persons, accounts].reduce((sum, { changes }) => sum + changes, 0)
  }

  /** The user as the session record and other people's cards show them. */
  user = (userId: string): SessionUser | undefined => this.users([userId])[0]

  /** As it is shown: of who has left it says so. */
  nameOf = (userId: string) => this.user(userId)?.nickName ?? ''

  /** Thousands of them are read together. */
  users(userIds: string[]) {
    const { changes } = this
    if (this.known.changes !== changes) this.known = { changes, users: new Map() }
    const ids = [...new Set(userIds)]
    const missing = ids.filter(id => !this.known.users.has(id))
    const users = new Map(this.usersOf(this.accounts.named(missing)).map(user => [user.userId, user]))
    // What is read in the middle of a change may be undone.
    if (!this.base.db.inTransaction)
      for (const user of users.values()) this.known.users.set(user.userId, Object.freeze(user))
    return ids.flatMap(id => this.known.users.get(id) ?? users.get(id) ?? [])
  }

  usersById = (userIds: string[]) => new Map(this.users(userIds).map(user => [user.userId, user]))

  /** The chat accounts of people. Thousands mostly work in one company: of these only the ids are read. */
  chatAccounts(userIds: string[]) {
    const ids = [...new Set(userIds)]
    const company = ids.length > 1 && this.accounts.get(ids[0])?.companyId
    if (!company) return this.users(ids).map(({ userCode }) => userCode)
    const { companyCode } = this.companies.get(company)!
    // To count them takes half as long as to name them.
    const areHere = this.accounts.count({ company, where: { id: ids } }) === ids.length
    const here = new Set(areHere ? ids : this.accounts.ids({ company, where: { id: ids } }))
    const others = this.users(ids.filter(userId => !here.has(userId)))
    return [...[...here].map(userId => `${companyCode}-${userId}`), ...others.map(({ userCode }) => userCode)]
  }

  /** The user with this account name; there must be one. */
  called(userName: string) {
    const account = this.accounts.find({ where: { userName } })
    if (!account) throw new Error(`Nobody is called ${userName}`)
    return this.user(account.id)!
  }

  /** Whether samples find all their people: those of the first versions lack some, and somebody may have left. */
  isSample = (companyId: string) =>
    this.companies.get(companyId)?.companyCode === sampleCompany &&
    !!this.accounts.find({ company: companyId, where: { userName: 'gaoyh' } }) &&
    !this.accounts.find({ where: { gone: true } })

  /** Reads each company and department once, not with each of its people, and the people together. */
  private usersOf(accounts: Stored<Account>[]): SessionUser[] {
    const ids = accounts.map(({ personId }) => personId)
    const persons = ids.length === 1 ? [this.persons.get(ids[0])!] : this.persons.named(ids)
    const personOf = new Map(persons.map(person => [person.id, person]))
    const companyOf = remembering(id => this.companies.get(id)!)
    const departmentOf = remembering(id => this.departments.get(id))
    return accounts.map(account => {
      const company = companyOf(account.companyId)
      const person = personOf.get(account.personId)!
      return {
        userId: account.id,
        userCode: `${company.companyCode}-${account.id}`,
        userName: account.userName,
        // Whoever reads an old record sees why nobody answers.
        nickName: account.gone ? `${account.nickName}${hasLeft}` : account.nickName,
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

  /** The user behind a chat account. */
  byCode(userCode: string) {
    const user = this.user(partsOfCode(userCode).userId)
    return user?.userCode === userCode ? user : undefined
  }

  /** Whether someone still has this chat account. */
  isHere(userCode: string) {
    const user = this.byCode(userCode)
    return !!user && !this.accounts.get(user.userId)!.gone
  }

  /** Those of these chat accounts that someone still has, each once. Of thousands only the ids are read. */
  codesInUse(userCodes: string[]) {
    const codes = [...new Set(userCodes)]
    const ofCompanies = grouped(codes, code => partsOfCode(code).companyCode)
    const inUse = new Set(
      [...ofCompanies].flatMap(([companyCode, some]) => {
        const company = this.companies.find({ where: { companyCode } })?.id ?? ''
        const id = some.map(code => partsOfCode(code).userId)
        return this.accounts.ids({ company, where: { id, gone: false } }).map(id => `${companyCode}-${id}`)
      }),
    )
    return codes.filter(code => inUse.has(code))
  }

  /** Whether someone works in a company. Its visitors do not, nor does who has left. */
  isColleague(userId: string, company: string) {
    const account = this.accounts.get(userId)
    return account?.companyId === company && !account.gone && !account.visitor
  }

  /** The colleague whose share code brought a visitor: the only one whom that visitor finds in lists. */
  hostsOf(userId: string) {
    const { sharedBy } = this.accounts.get(userId)!
    return sharedBy ? this.usersOf(this.members({ where: { id: sharedBy } })) : []
  }

  /** Whether all of these work in a company. */
  areColleagues(userIds: string[], company: string) {
    const ids = [...new Set(userIds)]
    return this.accounts.count({ company, where: { id: ids, gone: false, visitor: false } }) === ids.length
  }

  /** Refuses a form that names people who do not work in a company, or no more. `role` is what it calls them. */
  checkColleagues(role: string, userIds: string[], company: string) {
    if (!this.areColleagues(userIds, company)) throw new Refused(`${role}中有人已离职，请重新选择`)
  }

  /** The `userId` of a person, or of all in a department and those below it, by the node of the tree. */
  behindNode(nodeId: string, company: string) {
    const departments = this.departments.list({ company })
    const ids = new Set([nodeId])
    // A set goes on with what is added meanwhile.
    for (const id of ids)
      for (const department of departments) if (department.parentId === id) ids.add(department.id)
    const people = this.accounts.ids({ company, where: nodeId === company ? {} : { deptId: [...ids] } })
    return [nodeId, ...people]
  }

  /** Those of the others whom someone does not find in the lists of people. */
  unknownTo(userId: string, others: string[]) {
    const { companyId, sharedBy } = this.accounts.get(userId)!
    const isColleague = this.isColleague(userId, companyId)
    if (isColleague && this.areColleagues(others, companyId)) return []
    const known = isColleague ? others : others.filter(other => other === sharedBy)
    const colleagues = new Set(
      this.accounts.ids({ company: companyId, where: { id: known, gone: false, visitor: false } }),
    )
    return others.filter(other => !colleagues.has(other))
  }

  /** The colleagues. */
  inCompany = (company: string) => this.users(this.colleagues(company))

  private colleagues = (company: string) =>
    this.accounts.ids({ company, where: { gone: false, visitor: false }, oldestFirst: true })

  /** A page of the colleagues with the text in their name, and of those by their `userId`. */
  page(company: string, query: PageQuery, name = '', others: string[] = []): Page<SessionUser> {
    const { list, total } = this.accounts.page(query, {
      company,
      where: { gone: false, visitor: false },
      any: [{ nickName: { contains: name } }, { id: others }],
      oldestFirst: true,
    })
    return { list: this.usersOf(list), total }
  }

  visitorsOf(company: string) {
    return this.usersOf(this.members({ company, where: { visitor: true } }))
  }

  /** Who came with a user's share code. */
  customersOf(userId: string) {
    return this.usersOf(this.members({ where: { sharedBy: userId } }))
  }

  private members({ where, ...filter }: Filter<Account>) {
    return this.accounts.list({ ...filter, where: { ...where, gone: false }, oldestFirst: true })
  }

  accountsOf(personId: string) {
    return this.members({ where: { personId } })
  }

  /** The codes of the companies in which the user's person works. */
  companyCodesOf(userId: string) {
    const { personId } = this.accounts.get(userId)!
    return this.accountsOf(personId)
      .filter(({ visitor }) => !visitor)
      .map(({ companyId }) => this.companies.get(companyId)!.companyCode)
  }

  /** What a phone number opens: the accounts of its person. Its former owners have none. */
  accountsOfPhone(phonenumber: string) {
    return this.members({ where: { personId: this.persons.ids({ where: { phonenumber } }) } })
  }

  /** Someone signs in with a phone number or an account name. A name that looks like a number never hides it. */
  accountsNamed(name: string) {
    const byPhone = this.accountsOfPhone(name)
    const found = byPhone.length ? byPhone : this.members({ where: { userName: name } })
    const number = phoneDigits(name)
    return found.length || !isPhoneNumber(number) ? found : this.accountsOfPhone(number)
  }

  superiorsOf(userId: string): SessionUser[] {
    const superior = this.accounts.get(userId)?.superiorId
    return superior ? [this.user(superior)!] : []
  }

  subordinatesOf(userId: string) {
    return this.usersOf(this.members({ where: { superiorId: userId } }))
  }

  /** The colleague who has held a post the longest. */
  holderOf(company: string, postName: string): SessionUser | undefined {
    return this.usersOf(this.members({ company, where: { postName, visitor: false } }))[0]
  }

  /** No company is without a system administrator: whoever has been there the longest becomes it. */
  appointAdministrator(company: string) {
    const colleague = { gone: false, visitor: false }
    if (this.accounts.find({ company, where: { ...colleague, isSysAdmin: true } })) return
    const longest = this.accounts.find({ company, where: colleague, oldestFirst: true })
    if (longest) this.accounts.change(longest.id, { isSysAdmin: true })
  }

  /** Who goes on with what someone leaves behind: the next one up, or else the administrator. */
  successorOf(leaver: string) {
    const { superiorId = '', companyId: company } = this.accounts.get(leaver)!
    if (this.isColleague(superiorId, company)) return superiorId
    return this.accounts.ids({ company, where: { gone: false, visitor: false, isSysAdmin: true } })[0] as
      string | undefined
  }

  /** Who answers for somebody's work: themselves, or whoever goes on with it since they have left. */
  inChargeFor = (userId: string) => (this.accounts.get(userId)?.gone ? this.successorOf(userId) : userId)

  private readonly leaveHandlers: ((userId: string) => void)[] = []
  /** Calls back when someone has left. */
  onLeave(handler: (userId: string) => void) {
    this.leaveHandlers.push(handler)
  }

  /** Deletes an account. Who worked for its owner, also those who have left before, works for the next one up. */
  leave(userId: string) {
    const { superiorId, companyId } = this.accounts.get(userId)!
    for (const { id } of this.accounts.list({ where: { superiorId: userId } }))
      this.accounts.change(id, { superiorId })
    this.accounts.change(userId, { gone: true })
    this.appointAdministrator(companyId)
    for (const handle of this.leaveHandlers) handle(userId)
  }

  /**
   * Reads the people of a company, with their names in Latin letters. For 5,000 that takes half a second, so other
   * requests get their turn in between; `tree` is quick afterwards.
   */
  async readAll(company: string) {
    const { changes } = this
    if (this.whole.get(company) === changes) return
    const ids = this.colleagues(company)
    for (let start = 0; start < ids.length; start += 100) {
      for (const { nickName } of this.users(ids.slice(start, start + 100))) {
        inLatin(nickName)
        await breathe(2)
      }
    }
    this.whole.set(company, changes)
  }

  /** The company with its departments; people are the leaves of `type` 3. */
  tree(companyId: string) {
    const departments = this.departments.list({ company: companyId, oldestFirst: true })
    const peopleOf = grouped(this.inCompany(companyId), user => user.dept?.deptId ?? '')
    const departmentsOf = grouped(departments, department => department.parentId)
    const below = (parentId: string | undefined): OrganizationNode[] => [
      ...(peopleOf.get(parentId ?? '') ?? []).map(user => leafOf(user, parentId ?? companyId)),
      ...(departmentsOf.get(parentId) ?? []).map(department => ({
        id: department.id,
        name: department.name,
        type: 2 as const,
        parentId: parentId ?? companyId,
        code: department.id,
        sysDeptInfo: below(department.id),
      })),
    ]
    return this.treeWith(companyId, below(undefined))
  }

  /** The company as its visitor sees it: without departments, and with no more people than `hostsOf`. */
  visitorTree(userId: string) {
    const { companyId } = this.accounts.get(userId)!
    return this.treeWith(
      companyId,
      this.hostsOf(userId).map(user => leafOf(user, companyId)),
    )
  }

  private treeWith(companyId: string, sysDeptInfo: OrganizationNode[]): OrganizationNode[] {
    const { id, companyName, companyCode } = this.companies.get(companyId)!
    return [{ id, name: companyName, type: 1, code: companyCode, sysDeptInfo }]
  }
}
