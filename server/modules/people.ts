import { Hono } from 'hono'
import { z } from 'zod'
import type { DepartmentNode } from '../../src/api/records/people'
import type { ServiceProvider } from '../../src/api/records/service'
import type { SessionUser } from '../../src/api/records/session'
import { body, ok, Refused } from '../answers'
import { foundUser } from '../people'
import { pageOf } from '../records'
import { ranked } from '../search'
import type { CompanyEnv, Services } from '../services'

/** Those with the text in their name, or in the remark that the caller has given them. */
function named(users: SessionUser[], text = '', remarks?: ReadonlyMap<string, string>) {
  const wanted = text.trim().toLowerCase()
  return users.filter(({ nickName, userCode }) =>
    [nickName, remarks?.get(userCode)].some(name => name?.toLowerCase().includes(wanted)),
  )
}

const userQuery = z.object({
  pageNum: z.coerce.number().optional(),
  pageSize: z.coerce.number().optional(),
  nickName: z.string().optional(),
})

/** Finding people: colleagues by name, anyone by the number or the chat account that the caller knows. */
export function routes({ people, search, settings, chat }: Services) {
  search.add('同事', (words, { companyId: company }) => {
    const named = (name: string) => words.map(word => ({ [name]: { contains: word } }))
    const departments = people.departments.list({ company, any: named('name') })
    const found = people.accounts.list({
      company,
      where: { gone: false, visitor: false },
      any: [...named('nickName'), ...named('postName'), { deptId: departments.map(({ id }) => id) }],
    })
    const nameOf = new Map(departments.map(({ id, name }) => [id, name]))
    const textOf = ({ nickName, postName, deptId = '' }: (typeof found)[number]) =>
      `${nickName} ${postName} ${nameOf.get(deptId) ?? ''}`
    return ranked(found, words, textOf).map(({ id, createdAt }) => {
      const { nickName, dept, postName, phonenumber } = people.user(id)!
      const content = `${dept?.deptName} ${postName}\n电话：${phonenumber}`
      return { title: nickName, at: createdAt, content }
    })
  })

  const remarksOf = ({ userCode }: SessionUser) =>
    new Map(chat.friends.list(userCode).map(({ userID, remark }) => [userID, remark]))

  const departments = (companyId: string, parentId?: string): DepartmentNode[] =>
    people.departments
      .list({ company: companyId, where: { parentId: parentId ?? null }, oldestFirst: true })
      .map(({ id, name }) => ({ deptCode: id, deptName: name, deptInfo: departments(companyId, id) }))

  return (
    new Hono<CompanyEnv>()
      .get('/config/v1/searchUser', c => {
        const accounts = people.accountsOfPhone(c.req.query('phoneNumber')?.trim() ?? '')
        return ok(
          c,
          accounts.map(({ id }) => foundUser(people.user(id)!)),
        )
      })
      .get('/sys/user/v1/getUserByCode/:userCode', c => {
        const user = people.byCode(c.req.param('userCode'))
        if (!user) throw new Refused('用户不存在')
        return ok(c, {
          companyName: user.company?.companyName,
          deptName: user.dept?.deptName,
          postName: user.postName,
          // Whoever has deleted their account can't be called.
          phoneNumber: people.isHere(user.userCode) ? user.phonenumber : '',
        })
      })
      .post('/sys/user/v1/getAllUserList', async c => {
        const { nickName, ...page } = await body(c, userQuery)
        const me = c.get('user')
        const found = named(people.inCompany(me.companyId), nickName, remarksOf(me))
        const { list, total } = pageOf(found, page)
        return ok(c, { list: list.map(foundUser), total, count: total })
      })
      .get('/sys/user/v1/visitorList', c => {
        const me = c.get('user')
        const found = named(people.visitorsOf(me.companyId), c.req.query('nickName'), remarksOf(me))
        return ok(c, found.map(foundUser))
      })
      .get('/myShareUser', c => ok(c, people.customersOf(c.get('user').userId).map(foundUser)))
      .get('/sys/department/v1/list', c => ok(c, departments(c.get('user').companyId)))
      // Business cards are kept outside of this server: nobody has one here.
      .post('/sys/usercard/userCardInfo', c => ok(c, []))
      // No mini program sends its files here.
      .post('/mini/customer/shareTempCache', c => ok(c))
      .get('/mini/customer/pageList', c => {
        const service = people.companies.find({ where: { companyCode: settings.customerService } })
        const users = service ? named(people.inCompany(service.id), c.req.query('name')) : []
        const { list, total } = pageOf(users, c.req.query())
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
