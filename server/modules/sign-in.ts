import { Hono } from 'hono'
import { z } from 'zod'
import { body, ok, Refused } from '../answers'
import { passwordFits } from '../people'
import type { CompanyEnv, Services } from '../services'

const loginForm = z.object({ username: z.string().max(64), password: z.string().max(512) })

export function openRoutes({ people, sessions }: Services) {
  return new Hono<CompanyEnv>().post('/login', async c => {
    const { username, password } = await body(c, loginForm)
    const account = people.accounts.find({ where: { userName: username } })
    const person = account && people.persons.get(account.personId)
    if (!person || !passwordFits(password, person.password)) throw new Refused('账号或密码错误')
    return ok(c, sessions.start(account.id))
  })
}

export function routes() {
  return new Hono<CompanyEnv>().get('/getInfo', c => {
    const user = c.get('user')
    return ok(c, {
      user,
      imConfig: { sdkAppid: '', userSig: '' },
      urlPrefix: `${new URL(c.req.url).origin}/`,
      company: { industry: '', versionStr: '' },
      companyCodeStr: user.companyCode,
    })
  })
}
