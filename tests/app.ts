import type { Page } from 'playwright-core'
import { administrator } from '../src/api/records/chat'
import { serve } from '../server/http/serve'
import { openServices, type Services } from '../server/services'
import { settings, type Settings } from '../server/settings'
import { openBrowser } from './browser'

/** What captchas and SMS codes ask for in these tests. */
export const fixedCode = '246810'

/** The built app with a company of its own, and phones to use it with. */
export async function startApp({ now, ...changed }: { now?: () => number } & Partial<Settings> = {}) {
  const services: Services = openServices({
    isInMemory: true,
    now,
    settings: { ...settings, fixedCode, ...changed },
  })
  const server = await serve(services)
  // At some times of the day people are reminded of their clocks or of samples: that would come between the steps of a
  // journey.
  if (!now) services.db.exec(`delete from agenda where kind in ('attendance-reminder', 'approval overdue')`)
  const browser = await openBrowser()

  /** A phone of its own. Errors on its page fail the test that looks at `errors`. */
  async function openPhone(path = '/', stored: Record<string, unknown> = {}, url = server.url) {
    const localStorage = Object.entries(stored).map(([name, value]) => ({
      name,
      value: JSON.stringify(value),
    }))
    const context = await browser.newContext({
      storageState: { cookies: [], origins: [{ origin: url, localStorage }] },
      viewport: { width: 375, height: 812 },
      hasTouch: true,
      locale: 'zh-CN',
    })
    const phone = await context.newPage()
    // On a busy machine the app alone took more than 20 s to begin.
    phone.setDefaultTimeout(60_000)
    phone.on('pageerror', error => errors.push(error.message))
    await phone.goto(url + path)
    return phone
  }

  const errors: string[] = []
  return {
    ...server,
    services,
    browser,
    errors,
    openPhone,
    /**
     * A phone on which someone (by account name) is signed in, at the tab page, as after a restart of the app.
     * Its way to the server can lead through another address.
     */
    async phoneOf(userName: string, url?: string) {
      const headers = { Authorization: services.sessions.start(services.people.byUserName(userName).userId) }
      const load = async (path: string) =>
        ((await (await fetch(`${server.url}/api${path}`, { headers })).json()) as { data: unknown }).data
      const stored = {
        token: headers.Authorization,
        base: await load('/getInfo'),
        organizationList: await load('/todos/v1/organizing'),
      }
      const phone = await openPhone('/', stored, url)
      await phone.waitForURL('**/pages/tabbar/tabbar')
      return phone
    },
    /** Has a phone show its chat with someone, or else with the company. */
    async openChat(phone: Page, userName?: string) {
      const userCode = userName ? services.people.byUserName(userName).userCode : administrator
      await phone.goto(new URL(`/subPackages/TUI-Chat/chat?conversationID=C2C${userCode}`, phone.url()).href)
      await newestShown(phone)
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}

/** A chat is drawn from its beginning: until it shows its end, the last notice found there may be an older one. */
const newestShown = (phone: Page) =>
  phone.waitForFunction(() => {
    const messages = document.querySelector('.messages')
    const rows = messages?.querySelector('.list.placed > *')
    if (!rows?.lastElementChild) return messages?.querySelector('[data-state=empty]')
    const left = rows.getBoundingClientRect().bottom - rows.lastElementChild.getBoundingClientRect().bottom
    return Math.abs(left) < 1
  })

/** The page on top; those under it stay in the document. */
export const top = (phone: Page) => phone.locator('section.page:not(.covered)').last()

/** Waits for the page with this title. */
export const waitForTitle = (phone: Page, text: string) =>
  top(phone).getByRole('heading', { name: text, exact: true }).waitFor()

export const goBack = (phone: Page) => top(phone).getByRole('button', { name: '返回' }).click()

/** Fills in the sign-in by account. */
export async function fillAccount(phone: Page, name: string, password = settings.password) {
  const form = phone.locator('#AccountLogin')
  await form.getByAltText('图片验证码').waitFor()
  await form.getByPlaceholder('请输入用户名').fill(name)
  await form.getByPlaceholder('请输入密码').fill(password)
  await form.getByPlaceholder('请输入验证码').fill(fixedCode)
}

/** Opens a tab of the tab page and waits until it has slid in. */
export async function openTab(phone: Page, name: string) {
  const tab = top(phone).getByRole('tab', { name, exact: true })
  await tab.click()
  const index = await tab.evaluate(element => [...element.parentElement!.children].indexOf(element))
  await phone.waitForFunction(index => {
    const { scrollLeft, clientWidth } = document.querySelector('.pager')!
    return scrollLeft === index * clientWidth
  }, index)
}

/** Where a chat takes what its user writes. */
export const messageField = (phone: Page) => top(phone).getByPlaceholder('请多发工单')

/** Sends a text in the open chat. */
export async function sendText(phone: Page, text: string) {
  await messageField(phone).fill(text)
  await top(phone).getByRole('button', { name: '发送', exact: true }).click()
}

/** Moves a finger up or down the screen. Unlike Playwright's clicks it scrolls only what people can scroll. */
export async function drag(phone: Page, x: number, ...heights: number[]) {
  const screen = await phone.context().newCDPSession(phone)
  for (const [index, y] of heights.entries())
    await screen.send('Input.dispatchTouchEvent', {
      type: index ? 'touchMove' : 'touchStart',
      touchPoints: [{ x, y }],
    })
  return { lift: () => screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }) }
}
