import { Hono } from 'hono'
import { z } from 'zod'
import { body, ok, Refused } from '../answers'
import { passwordFits } from '../people'
import type { CompanyEnv, Services } from '../services'

const loginForm = z.object({ username: z.string().max(64), password: z.string().max(512) })

export function openRoutes({ people, sessions }: Services) {
  return new Hono<CompanyEnv>()
    .get('/selectMoreCompany/:name', c =>
      ok(
        c,
        people.accountsNamed(c.req.param('name')).map(({ companyId }) => ({
          companyId,
          companyName: people.companies.get(companyId)!.companyName,
        })),
      ),
    )
    .post('/login', async c => {
      const { username, password } = await body(c, loginForm)
      const account = people.accounts.find({ where: { userName: username } })
      const person = account && people.persons.get(account.personId)
      if (!person || !passwordFits(password, person.password)) throw new Refused('账号或密码错误')
      return ok(c, sessions.start(account.id))
    })
}

export function routes({ people, sessions, chat }: Services) {
  const switchForm = z.object({ companyId: z.coerce.string() })
  return new Hono<CompanyEnv>()
    .post('/switchCompany', async c => {
      const { companyId } = await body(c, switchForm)
      const { personId } = people.accounts.get(c.get('user').userId)!
      const account = people.accountsOf(personId).find(account => account.companyId === companyId)
      if (!account) throw new Refused('您不在该公司')
      return ok(c, sessions.start(account.id))
    })
    .get('/getInfo', c => {
      const user = c.get('user')
      return ok(c, {
        user,
        imConfig: chat.account(user.userCode),
        urlPrefix: new URL(c.req.url).origin,
        company: { industry: '', versionStr: '' },
        companyCodeStr: user.companyCode,
      })
    })
}
