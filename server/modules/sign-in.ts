import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { WeChatSignIn } from '../../src/api/records/session'
import { isStrongPassword } from '../../src/features/sign-in/rules'
import { body, change, ok, Refused } from '../http/responses'
import { edition, industries } from '../dictionaries/dictionaries'
import type { Account } from '../people'
import type { Stored } from '../storage/records'
import type { RouteEnv, Services } from '../services'
import { clientAddress, serverAddress } from '../settings'
import { drawCaptcha } from '../sign-in/captcha'
import { publicKey } from '../sign-in/passwordKey'
import { changePassword, verifyGuestPassword, hashPassword, verifyPassword } from '../sign-in/passwords'
import { SmsCodes } from '../sign-in/smsCodes'
import { loadWeChatId } from '../sign-in/weChat'
import { runInQueue, queueLength } from '../queues'

const text = z.string().trim().max(64)

const loginForm = z.object({
  username: text,
  password: z.string().max(1024),
  code: text,
  uuid: text,
  /** 1: password and captcha, 2: SMS code. */
  loginType: z.coerce.number(),
  companyId: z.coerce.string().optional(),
})
const guestForm = z.object({ username: text, password: z.string().max(1024) })
const resetForm = z.object({ username: text, code: text, uuid: text, password: z.string() })
const weChatForm = z.object({ accessToken: z.string().min(1).max(512) })
const bindForm = z.object({ appOpenid: text, phone: text, code: text, uuid: text })
const companyChoiceForm = z.object({ clientId: text })
const switchForm = z.object({ companyId: z.coerce.string() })

/** Per client address. The last guest in the queue waits for about five seconds. */
const maxQueuedGuests = 100

const startSession = (c: Context<RouteEnv>, work: () => unknown) => change(c, work, { hasToken: true })

export function openRoutes(services: Services) {
  const { people, sessions, oneTimeCodes, rateLimiter, settings } = services
  const sms = new SmsCodes(services)

  const companyOf = ({ companyId }: Stored<Account>) => ({
    companyId,
    companyName: people.companies.get(companyId)!.companyName,
  })

  /** Starts a session, or lets people with several accounts choose the company first. */
  const signInOrChoose = (accounts: Stored<Account>[]): WeChatSignIn =>
    accounts.length === 1
      ? { type: 2, value: sessions.start(accounts[0].id) }
      : {
          type: 3,
          value: accounts.map(account => ({
            ...companyOf(account),
            clientId: oneTimeCodes.issue('company', account.id),
          })),
        }

  /** Throws if the password is wrong or there is no such account. Limits the number of attempts. */
  async function checkPassword(
    c: Context,
    username: string,
    account: Stored<Account> | undefined,
    password: string,
    verify = verifyPassword,
  ) {
    const personKey = account?.personId ?? username.toLowerCase()
    const attemptKey = `${personKey} ${clientAddress(c, settings)}`
    rateLimiter.count('password', attemptKey)
    rateLimiter.count('passwordAnywhere', personKey)
    const currentHash = () => account && people.persons.get(account.personId)?.password
    const checkedHash = currentHash()
    const isCorrect = await verify(password, checkedHash)
    // The password may have been changed or the account deleted in the meantime.
    if (!account || !isCorrect || checkedHash !== currentHash() || people.user(account.id)!.hasLeft)
      throw new Refused('账号或密码错误')
    rateLimiter.reset('password', attemptKey)
    return account
  }

  return new Hono<RouteEnv>()
    .get('/captchaImage', async c => {
      const { img, text } = drawCaptcha()
      return ok(c, {
        img,
        uuid: oneTimeCodes.issue('captcha', settings.fixedCode ?? text),
        pk: await publicKey(),
      })
    })
    .get('/getSmsCode', async c => ok(c, await sms.send(c.req.query('phoneNumber') ?? '')))
    .get('/selectMoreCompany/:name', c => {
      rateLimiter.count('companies', clientAddress(c, settings))
      // People with a single company have nothing to choose, so nobody learns where they work.
      const companies = people.accountsNamed(c.req.param('name').trim()).map(companyOf)
      return ok(c, companies.length > 1 ? companies : [])
    })
    .post('/login', async c => {
      const { username, password, code, uuid, loginType, companyId } = await body(c, loginForm)
      const inChosenCompany = (accounts: Stored<Account>[]) =>
        accounts.find(account => !companyId || account.companyId === companyId)

      if (loginType === 2) {
        sms.check(username, code, uuid)
        const account = inChosenCompany(people.accountsOfPhone(username))
        if (!account) throw new Refused('该手机号尚未注册')
        return startSession(c, () => sessions.start(account.id))
      }

      if (!oneTimeCodes.redeem('captcha', uuid, letters => letters.toUpperCase() === code.toUpperCase()))
        throw new Refused('图片验证码错误或已失效')
      const account = await checkPassword(
        c,
        username,
        inChosenCompany(people.accountsNamed(username)),
        password,
      )
      const { id, visitor, userName } = account
      const isOfGuests = sessions.hasGuests(id) || (visitor && userName === settings.guestName)
      return startSession(c, () => (isOfGuests ? sessions.startForGuest(id) : sessions.start(id)))
    })
    .post('/loginDebug', async c => {
      // For readers of shared pages. The app contains this password, so it must not open a colleague's account.
      const { username, password } = await body(c, guestForm)
      const guest = people.accountsNamed(username).find(({ visitor }) => visitor)
      // Each address has its own queue, so guessing passwords doesn't delay guests with other addresses.
      const queue = `guests from ${clientAddress(c, settings)}`
      // With code 500, the article page offers to try again.
      if (queueLength(queue) >= maxQueuedGuests) throw new Refused('访问人数较多，请稍后再试', 500)
      const { id, personId } = await runInQueue(queue, () =>
        checkPassword(c, username, guest, password, verifyGuestPassword),
      )
      // All guests share one account, so many sign-ins are no sign of guessing.
      rateLimiter.reset('passwordAnywhere', personId)
      return startSession(c, () => sessions.startForGuest(id))
    })
    .post('/resetPwd', async c => {
      const { username, code, uuid, password } = await body(c, resetForm)
      if (!isStrongPassword(password)) throw new Refused('密码强度不足')
      sms.check(username, code, uuid)
      const [account] = people.accountsOfPhone(username)
      if (!account) throw new Refused('该手机号尚未注册')
      const { personId } = account
      const passwordHash = await hashPassword(password)
      rateLimiter.reset('password', `${personId} ${clientAddress(c, settings)}`)
      rateLimiter.reset('passwordAnywhere', personId)
      return change(c, () => changePassword(services, personId, passwordHash))
    })
    .post('/weixin/appWxinLogin', async c => {
      const { accessToken } = await body(c, weChatForm)
      const weChatId = await loadWeChatId(accessToken, settings)
      const person = people.persons.find({ where: { weChatId } })
      const accounts = person ? people.accountsOf(person.id) : []
      return startSession(c, () =>
        accounts.length
          ? signInOrChoose(accounts)
          : { type: 1, value: oneTimeCodes.issue('weChat', weChatId) },
      )
    })
    .post('/weixin/appBindPhone', async c => {
      const { appOpenid, phone, code, uuid } = await body(c, bindForm)
      sms.check(phone, code, uuid)
      const accounts = people.accountsOfPhone(phone)
      if (!accounts.length) throw new Refused('该手机号尚未注册')
      const weChatId = oneTimeCodes.redeem('weChat', appOpenid)
      if (!weChatId) throw new Refused('微信登录已失效，请重试')
      return startSession(c, () => {
        const previousPerson = people.persons.find({ where: { weChatId } })
        if (previousPerson) people.persons.change(previousPerson.id, { weChatId: undefined })
        people.persons.change(accounts[0].personId, { weChatId })
        return signInOrChoose(accounts)
      })
    })
    .post('/autoBindLogin', async c => {
      const { clientId } = await body(c, companyChoiceForm)
      const userId = oneTimeCodes.redeem('company', clientId)
      // The account may be deleted before the user chooses a company.
      if (!userId || people.user(userId)!.hasLeft) throw new Refused('登录已失效，请重新登录')
      return startSession(c, () => sessions.start(userId))
    })
    .delete('/session/:id', c => {
      // Without `change`, which stores the path: strangers could fill the disk with long ones.
      sessions.end(c.req.param('id'))
      return ok(c)
    })
}

export function routes({ people, sessions, chat, settings }: Services) {
  const industryOf = (companyId: string) => {
    const { industry } = people.companies.get(companyId)!
    return industries.find(({ industryName }) => industryName === industry)?.industryCode ?? ''
  }

  return new Hono<RouteEnv>()
    .get('/getInfo', c => {
      const user = c.get('user')
      return ok(c, {
        user: { ...user, isVisitor: !people.isColleague(user.userId, user.companyId) },
        imConfig: chat.account(user.userCode, c.get('token')),
        urlPrefix: serverAddress(settings, c.req),
        timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
        company: { industry: industryOf(user.companyId), versionStr: edition },
        companyCodeStr: people.companyCodesOf(user.userId).join(','),
        sessionId: sessions.idOf(c.get('token')),
      })
    })
    .post('/switchCompany', async c => {
      const { companyId } = await body(c, switchForm)
      const { personId } = people.accounts.get(c.get('user').userId)!
      const account = people.accountsOf(personId).find(account => account.companyId === companyId)
      if (!account) throw new Refused('您不在该公司')
      return startSession(c, () => sessions.start(account.id, c.get('token')))
    })
    .delete('/sys/monitor/v1/online/logoutAndDel', c => {
      const { userId, userCode } = c.get('user')
      return change(c, () => {
        chat.leave(userCode)
        people.leave(userId)
        sessions.endAllOf(userId)
      })
    })
}
