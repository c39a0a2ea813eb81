import type { Page } from 'playwright-core'
import { administrator } from '../src/api/records/chat'
import { serve } from '../server/http/serve'
import { openServices, type Services } from '../server/services'
import { settings, type Settings } from '../server/settings'
import { openBrowser } from './browser'

/** Answer to all captchas and SMS codes in these tests. */
export const fixedCode = '246810'

/** Starts a server with the built app and the sample company, and a browser for phones. */
export async function startApp({ now, ...changed }: { now?: () => number } & Partial<Settings> = {}) {
  const services: Services = openServices({
    isInMemory: true,
    now,
    settings: { ...settings, fixedCode, ...changed },
  })
  const server = await serve(services)
  // Reminders of clocking in and of approvals are sent at certain times of the day, and would disturb the tests.
  if (!now) services.db.exec(`delete from agenda where kind in ('attendance-reminder', 'approval overdue')`)
  const browser = await openBrowser()

  /** Opens a phone with its own storage. Uncaught errors of its pages are added to `errors`. */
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
    // On a busy machine, the start of the app took more than 20 s.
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
     * Opens a phone on which a user is signed in, at the tab page. With `url`, it reaches the server at another
     * address.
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
    /** Opens the chat with a user, by default with the company. */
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

/** Waits until the chat has scrolled to its end. Until then, the last notice on the page may be an older one. */
const newestShown = (phone: Page) =>
  phone.waitForFunction(() => {
    const messages = document.querySelector('.messages')
    const rows = messages?.querySelector('.list.placed > *')
    if (!rows?.lastElementChild) return messages?.querySelector('[data-state=empty]')
    const left = rows.getBoundingClientRect().bottom - rows.lastElementChild.getBoundingClientRect().bottom
    return Math.abs(left) < 1
  })

/** The page on top. Covered pages stay in the document. */
export const top = (phone: Page) => phone.locator('section.page:not(.covered)').last()

export const waitForTitle = (phone: Page, text: string) =>
  top(phone).getByRole('heading', { name: text, exact: true }).waitFor()

export const goBack = (phone: Page) => top(phone).getByRole('button', { name: '返回' }).click()

export async function fillAccount(phone: Page, name: string, password = settings.password) {
  const form = phone.locator('#AccountLogin')
  await form.getByAltText('图片验证码').waitFor()
  await form.getByPlaceholder('请输入用户名').fill(name)
  await form.getByPlaceholder('请输入密码').fill(password)
  await form.getByPlaceholder('请输入验证码').fill(fixedCode)
}

/** Opens a tab of the tab page, and waits for the end of the animation. */
export async function openTab(phone: Page, name: string) {
  const tab = top(phone).getByRole('tab', { name, exact: true })
  await tab.click()
  const index = await tab.evaluate(element => [...element.parentElement!.children].indexOf(element))
  await phone.waitForFunction(index => {
    const { scrollLeft, clientWidth } = document.querySelector('.pager')!
    return scrollLeft === index * clientWidth
  }, index)
}

export const messageField = (phone: Page) => top(phone).getByPlaceholder('请多发工单')

export async function sendText(phone: Page, text: string) {
  await messageField(phone).fill(text)
  await top(phone).getByRole('button', { name: '发送', exact: true }).click()
}

/** Drags a finger up or down. Unlike Playwright's clicks, this only scrolls what users can scroll. */
export async function drag(phone: Page, x: number, ...heights: number[]) {
  const screen = await phone.context().newCDPSession(phone)
  for (const [index, y] of heights.entries())
    await screen.send('Input.dispatchTouchEvent', {
      type: index ? 'touchMove' : 'touchStart',
      touchPoints: [{ x, y }],
    })
  // A finger that is lifted while it moves makes the list scroll on.
  await phone.waitForTimeout(100)
  return { lift: () => screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] }) }
}
