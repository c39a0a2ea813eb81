import { Hono } from 'hono'
import { z } from 'zod'
import type { DepartmentNode } from '../../src/api/records/people'
import type { ServiceProvider } from '../../src/api/records/service'
import type { SessionUser } from '../../src/api/records/session'
import { parseUserCode } from '../../src/app/people/organization'
import { isPhoneNumber, normalizePhoneNumber } from '../../src/features/sign-in/rules'
import { body, membersOnly, ok, Refused } from '../http/responses'
import { inherit } from '../leavers'
import { foundUser } from '../people'
import { pageOf } from '../storage/records'
import { rankByWords } from '../search'
import type { RouteEnv, Services } from '../services'

const includesText = (name: string, text: string) => name.toLowerCase().includes(text.trim().toLowerCase())

const userQuery = z.object({
  pageNum: z.coerce.number().optional(),
  pageSize: z.coerce.number().optional(),
  nickName: z.string().optional(),
})

export const companyMigrations = {
  administrators({ people }: Services, companyId: string) {
    people.appointAdministrator(companyId)
    if (people.hasSamplePeople(companyId))
      people.accounts.change(people.byUserName('mawj').userId, { isAdmin: true })
  },
}

/** Finds colleagues, visitors and customer service by name, and all people by phone number or chat account. */
export function routes(services: Services) {
  const { people, search, settings, chat, rateLimiter, sessions } = services
  const worksHere = ({ userId, companyId }: SessionUser) => people.isColleague(userId, companyId)

  // Visitors only know their host, so a host who leaves needs a successor.
  inherit(services, '分享客户', people.accounts, {
    openRecords: sharedBy => ({ ownerId: undefined, where: { sharedBy, gone: false } }),
    responsibleId: ({ sharedBy = '' }) => sharedBy,
    passOn: (guest, sharedBy) => people.accounts.change(guest, { sharedBy }),
  })

  search.add('同事', (words, user) => {
    if (!worksHere(user)) return []
    const { companyId } = user
    const containsWord = (name: string) => words.map(word => ({ [name]: { contains: word } }))
    const departments = people.departments.list({ companyId, any: containsWord('name') })
    const found = people.accounts.list({
      companyId,
      where: { gone: false, visitor: false },
      any: [
        ...containsWord('nickName'),
        ...containsWord('postName'),
        { deptId: departments.map(({ id }) => id) },
      ],
    })
    const nameOf = new Map(departments.map(({ id, name }) => [id, name]))
    const textOf = ({ nickName, postName, deptId = '' }: (typeof found)[number]) =>
      `${nickName} ${postName} ${nameOf.get(deptId) ?? ''}`
    return rankByWords(found, words, textOf).map(({ id }) => {
      const { nickName, dept, postName, phonenumber } = people.user(id)!
      const content = `${dept?.deptName} ${postName}\n电话：${phonenumber}`
      return { title: nickName, relevantAt: 0, content }
    })
  })

  /** Returns the ids of friends for whom the user's remark contains the text. */
  function idsWithRemark(text: string, { userCode }: SessionUser) {
    const friends = chat.friends.list(userCode).filter(({ remark }) => remark && includesText(remark, text))
    return friends.map(({ userID }) => parseUserCode(userID).userId)
  }

  const departments = (companyId: string, parentId?: string): DepartmentNode[] =>
    people.departments
      .list({ companyId, where: { parentId: parentId ?? null }, isOldestFirst: true })
      .map(({ id, name }) => ({ deptCode: id, deptName: name, deptInfo: departments(companyId, id) }))

  return (
    new Hono<RouteEnv>()
      // Not for guests: anybody could find out who has a number, and where they work.
      .get('/config/v1/searchUser', membersOnly, c => {
        const number = normalizePhoneNumber(c.req.query('phoneNumber') ?? '')
        // The search field sends requests while people type, so most numbers are incomplete.
        if (!isPhoneNumber(number)) return ok(c, [])
        rateLimiter.count('phoneNumbers', c.get('user').userId)
        const accounts = people.accountsOfPhone(number)
        return ok(
          c,
          accounts.map(({ id }) => foundUser(people.user(id)!)),
        )
      })
      .get('/sys/user/v1/getUserByCode/:userCode', c => {
        const user = people.byCode(c.req.param('userCode'))
        if (!user) throw new Refused('用户不存在')
        const isGuest = sessions.isGuest(sessions.idOf(c.get('token')))
        return ok(c, {
          companyName: user.company?.companyName,
          deptName: user.dept?.deptName,
          postName: user.postName,
          // People who have deleted their account can't be called. Guests, who may be anybody, get no numbers.
          phoneNumber: people.isActive(user.userCode) && !isGuest ? user.phonenumber : '',
        })
      })
      .post('/sys/user/v1/getAllUserList', async c => {
        const { nickName = '', ...page } = await body(c, userQuery)
        const me = c.get('user')
        const { list, total } = worksHere(me)
          ? people.page(me.companyId, page, nickName, idsWithRemark(nickName, me))
          : pageOf(
              people.hostsOf(me.userId).filter(host => includesText(host.nickName, nickName)),
              page,
            )
        return ok(c, { list: list.map(foundUser), total, count: total })
      })
      .get('/sys/user/v1/visitorList', c => {
        const me = c.get('user')
        if (!worksHere(me)) return ok(c, [])
        const text = c.req.query('nickName') ?? ''
        const remarked = idsWithRemark(text, me)
        const found = people
          .visitorsOf(me.companyId)
          .filter(({ nickName, userId }) => includesText(nickName, text) || remarked.includes(userId))
        return ok(c, found.map(foundUser))
      })
      .get('/myShareUser', c => ok(c, people.customersOf(c.get('user').userId).map(foundUser)))
      .get('/sys/department/v1/list', c =>
        ok(c, worksHere(c.get('user')) ? departments(c.get('user').companyId) : []),
      )
      // Business cards aren't stored on this server.
      .post('/sys/usercard/userCardInfo', c => ok(c, []))
      // No files arrive from the mini program in WeChat.
      .post('/mini/customer/shareTempCache', c => ok(c))
      .get('/mini/customer/pageList', c => {
        const service = people.companies.find({ where: { companyCode: settings.customerServiceCompany } })
        const { name, ...page } = c.req.query()
        const { list, total } = service ? people.page(service.id, page, name) : { list: [], total: 0 }
        const providers = list.map(({ userId, userCode, nickName, avatar }): ServiceProvider => ({
          userId,
          userCode,
          name: nickName,
          avatar: avatar && JSON.stringify([avatar]),
        }))
        return ok(c, { list: providers, total })
      })
  )
}
