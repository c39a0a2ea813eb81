import type { Page, Route } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { goBack, fillAccount, fixedCode, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const submit = (phone: Page) => phone.getByRole('button', { name: '登录', exact: true }).click()
const onTabPage = (phone: Page) => phone.waitForURL('**/pages/tabbar/tabbar')
const stored = (phone: Page) => phone.evaluate(() => JSON.stringify(localStorage))
/** Everything that the app stores and shows: storage, stores, pages and popups. */
const storedAndShown = (phone: Page) =>
  phone.evaluate(() => {
    const { __vue_app__: app } = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { state: { value: object } } } } }
    }
    const stores = app.config.globalProperties.$pinia.state.value
    return JSON.stringify([localStorage, sessionStorage, history.state, stores]) + document.body.innerHTML
  })
const codes = ['linxm', 'zhaozx'].map(name => app.services.people.byUserName(name).userCode)
const formerCompanyTexts = ['晨光科技', '赵子轩', '客户端小组', ...codes]

async function signOut(phone: Page) {
  await openTab(phone, '我')
  await top(phone).getByText('退出登录').click()
  await top(phone).getByRole('button', { name: '确认' }).click()
  await phone.getByText('欢迎使用Morvanta').waitFor()
}

it('signs in by account, with a new captcha after a failure', async () => {
  const phone = await app.openPhone()
  const captcha = phone.getByAltText('图片验证码')
  const first = await captcha.getAttribute('src')
  await submit(phone)
  await phone.getByText('请填写用户名').waitFor()

  await fillAccount(phone, 'chenyn', 'wrong')
  await submit(phone)
  await phone.getByText('账号或密码错误').waitFor()
  await expect.poll(() => captcha.getAttribute('src')).not.toBe(first)

  // A tap on the field selects the old answer, so typing replaces it.
  await phone.getByPlaceholder('请输入验证码').tap()
  await phone.keyboard.type(fixedCode)
  expect(await phone.getByPlaceholder('请输入验证码').inputValue()).toBe(fixedCode)
  await fillAccount(phone, 'chenyn')
  await submit(phone)
  await onTabPage(phone)
  expect(await stored(phone)).toContain('陈一诺')

  // If the user signs out offline, the phone ends the session as soon as it is online again, and retries if that
  // fails.
  const token = await phone.evaluate(() => JSON.parse(localStorage.token) as string)
  await openTab(phone, '我')
  await top(phone).getByText('退出登录').waitFor()
  const ended = () => !app.services.sessions.userIdOf(token)
  const fail = async (route: Route) => {
    await expect.poll(ended).toBe(true)
    await route.abort()
  }
  await phone.route('**/api/session/*', fail, { times: 1 })
  await phone.context().setOffline(true)
  await signOut(phone)
  expect(ended()).toBe(false)
  await phone.context().setOffline(false)
  await expect.poll(ended).toBe(true)
  await expect.poll(() => stored(phone)).toBe('{"permission":"{}"}')
  expect(app.errors).toEqual([])
})

it('deletes an account without a message that the session has expired', async () => {
  const phone = await app.phoneOf('songjn')
  await openTab(phone, '我')
  await top(phone).getByText('注销账号').click()
  await top(phone).getByRole('button', { name: '确认' }).click()
  await phone.getByText('注销成功').first().waitFor()
  await phone.getByText('欢迎使用Morvanta').waitFor()
  expect(await phone.getByText('登录已过期').count()).toBe(0)
})

it('signs in although the browser blocks all storage', async () => {
  const phone = await app.openPhone()
  await phone.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('Access is denied for this document.', 'SecurityError')
    }
    for (const name of ['localStorage', 'sessionStorage'])
      Object.defineProperty(window, name, { get: refuse, configurable: true })
  })
  await phone.reload()
  await fillAccount(phone, 'chenyn')
  await submit(phone)
  await onTabPage(phone)
  expect(app.errors).toEqual([])
  await phone.context().close()
})

it("keeps the sign-in form if the session can't be loaded", async () => {
  const phone = await app.openPhone()
  await phone.route('**/api/getInfo*', route => route.abort())
  await fillAccount(phone, 'chenyn')
  await submit(phone)
  await phone.getByText('网络错误，请重试！').waitFor()
  await expect.poll(() => stored(phone)).not.toContain('token')
  expect(await phone.getByPlaceholder('请输入用户名').inputValue()).toBe('chenyn')

  // If the app was closed before it had loaded the user's data, the user has to sign in again.
  const { people, sessions } = app.services
  const reopened = await app.openPhone('/', { token: sessions.start(people.byUserName('chenyn').userId) })
  await reopened.getByText('欢迎使用Morvanta').waitFor()
})

it('signs in with a browser from 2020', async () => {
  const phone = await app.openPhone()
  await phone.addInitScript(() => {
    const lists = ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced', 'with']
    const missing: [object, ...string[]][] = [
      [Array.prototype, ...lists],
      [String.prototype, 'at'],
      [Object, 'hasOwn'],
      [AbortSignal, 'timeout'],
      [HTMLElement.prototype, 'inert'],
    ]
    for (const [type, ...names] of missing) for (const name of names) Reflect.deleteProperty(type, name)
  })
  await phone.reload()
  await fillAccount(phone, 'chenyn')
  await submit(phone)
  await onTabPage(phone)
  await top(phone).getByText('客户端小组').waitFor()
})

it('loads less than 90 KB for the first screen', async () => {
  const phone = await app.openPhone()
  await phone.getByAltText('图片验证码').waitFor()
  const sizes = await phone.evaluate(() =>
    performance
      .getEntriesByType('resource')
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .map(entry => (entry as PerformanceResourceTiming).encodedBodySize),
  )
  // Two scripts and the styles. Other pages load their own files.
  expect(sizes.length).toBeLessThanOrEqual(3)
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(90_000)
})

it('signs in by SMS code, chooses and switches the company, and signs out', async () => {
  const phone = await app.openPhone()
  await phone.getByRole('button', { name: '手机号登录' }).click()
  const form = phone.locator('#MobileLogin')
  // Copied from an iPhone's contacts, with invisible characters.
  await form.getByPlaceholder('请输入手机号').fill('\u202d+86 138 0000 0002\u202c')
  await form.getByText('获取验证码', { exact: true }).click()
  await form.getByText('秒后重发').waitFor()
  // The code stays valid while the same number is entered again.
  for (const number of ['1380000000', '13800000002']) await form.getByPlaceholder('请输入手机号').fill(number)
  await form.getByPlaceholder('请输入验证码').fill(fixedCode)
  // A code can only be used once, but a retry after a lost response works.
  const login = '**/api/login'
  await phone.route(login, async route => {
    await route.fetch()
    await route.abort()
  })
  await submit(phone)
  await phone.getByText('晨光科技').click()
  await phone.getByText('网络错误，请重试！').waitFor()
  await phone.unroute(login)
  // Nor does it end the session if the next response is lost.
  await phone.route('**/api/getInfo*', route => route.abort(), { times: 1 })
  await submit(phone)
  await phone.getByText('晨光科技').click()
  await onTabPage(phone)
  await top(phone).getByText('客户端小组').waitFor()
  let held = await storedAndShown(phone)
  for (const name of formerCompanyTexts) expect(held).toContain(name)

  await openTab(phone, '我')
  await top(phone).getByText('切换公司').click()
  await expect.poll(() => stored(phone)).toContain('linxm.hc')
  await expect.poll(() => stored(phone)).toContain('唐一鸣')
  await top(phone).getByText('暂无会话,尝试下拉刷新列表').waitFor()
  held = await storedAndShown(phone)
  for (const name of formerCompanyTexts) expect(held).not.toContain(name)

  await signOut(phone)
  await expect.poll(() => stored(phone)).toBe('{"permission":"{}"}')
  expect(await storedAndShown(phone)).not.toContain('海川商贸')
  expect(app.errors).toEqual([])
})

it('signs in and out in all windows', async () => {
  const phone = await app.phoneOf('chenyn')
  await openTab(phone, '我')
  await top(phone).getByText('隐私政策').click()
  await waitForTitle(phone, '隐私政策')
  await goBack(phone)
  const other = await phone.context().newPage()
  await other.goto(app.url)
  // This window holds a text below another page.
  await phone.goto(`${app.url}/subPackages/upcoming/create-upcoming`)
  await top(phone).getByPlaceholder('添加工单内容').fill('机密报价')
  await top(phone).getByText('添加负责人').click()
  await phone.waitForURL('**/Organization-user/**')
  await signOut(other)
  await phone.getByText('欢迎使用Morvanta').waitFor()
  expect(await phone.evaluate(() => JSON.stringify(sessionStorage))).not.toContain('机密报价')

  await fillAccount(other, 'zhaozx')
  await submit(other)
  await onTabPage(phone)
  await top(phone).getByRole('button', { name: '我的' }).getByText('子轩').waitFor()

  // Opening the address of the sign-in page does not end the session.
  await other.goto(`${app.url}/tui_packages/TUI-Login/login`)
  await onTabPage(other)

  // The closed chat is still in the browser's history. Going forward must not open a second sign-in page.
  await top(phone).getByText('客户端小组').click()
  await waitForTitle(phone, '客户端小组')
  await goBack(phone)
  await signOut(phone)
  await phone.evaluate(() => history.forward())
  await fillAccount(phone, 'chenyn')
  expect(await phone.getByText('欢迎使用Morvanta').count()).toBe(1)
  await submit(phone)
  await onTabPage(phone)
  expect(app.errors).toEqual([])
})

it('switches the company in all windows, even if the new session loads slowly', async () => {
  const phone = await app.phoneOf('linxm')
  const opened = phone.waitForEvent('popup')
  await phone.evaluate(() => void open('/'))
  const other = await opened
  await top(other).getByText('客户端小组').waitFor()
  // Longer than the other window takes to reload.
  await phone.route('**/api/getInfo*', route => setTimeout(() => void route.continue(), 3000))
  await openTab(phone, '我')
  await top(phone).getByText('切换公司').click()
  for (const page of [other, phone]) await top(page).getByText('暂无会话,尝试下拉刷新列表').waitFor()
})

it('lets users with three companies choose, and closes all pages of the old one', async () => {
  const { people } = app.services
  const { personId } = people.accounts.find({ where: { userName: 'chenyn' } })!
  for (const companyCode of ['HC', 'MV']) {
    const companyId = people.companies.find({ where: { companyCode } })!.id
    const place = { deptId: '', postName: '顾问' }
    people.accounts.insert(
      { personId, userName: `chenyn.${companyCode}`, nickName: '一诺', ...place },
      { companyId },
    )
  }
  const phone = await app.phoneOf('chenyn')
  await top(phone).getByText('客户端小组').waitFor()
  await top(phone).getByRole('button', { name: '切换公司' }).first().click()
  await phone.getByText('选择切换的公司').waitFor()
  expect(await phone.locator('.company > :last-child').allInnerTexts()).toEqual([
    '海川商贸',
    'Morvanta 服务中心',
  ])
  await phone.getByText('海川商贸').click()
  await top(phone).getByText('暂无会话,尝试下拉刷新列表').waitFor()
  const held = await storedAndShown(phone)
  for (const name of [...formerCompanyTexts, '选择切换的公司']) expect(held).not.toContain(name)
})
