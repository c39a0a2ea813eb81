import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startApp, top } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app.close())

const userOf = (userName: string) =>
  app.services.people.user(app.services.people.accounts.find({ where: { userName } })!.id)!

/**
 * Has a notice of someone's message appear, and taps it: it opens the chat over whatever shows, but for the
 * list of conversations, which needs none.
 */
async function followNotice(phone: Page, from: string, to: string) {
  const [sender, receiver] = [userOf(from), userOf(to)]
  const notice = {
    alias: [receiver.userCode.replaceAll('-', '_')],
    extras: JSON.stringify({ conversationType: 'C2C', to: receiver.userCode, from: sender.userCode }),
    msgTitle: sender.nickName,
    notificationTitle: '在吗',
  }
  await fetch(`${app.url}/api/jPush/sendToAliasList`, {
    method: 'POST',
    headers: {
      Authorization: app.services.sessions.start(sender.userId),
      'Content-Type': 'application/json',
    },
    body: JSON.stringify(notice),
  })
  await phone.getByRole('button', { name: `${sender.nickName} 在吗` }).click()
  await title(phone, sender.nickName)
}

const title = (phone: Page, text: string) =>
  top(phone).getByRole('heading', { name: text, exact: true }).waitFor()
const field = (phone: Page) => top(phone).getByPlaceholder('请多发工单')
const back = (phone: Page) => top(phone).getByRole('button', { name: '返回' }).click()

it('opens at the sign-in page without a session, also when an address names another', async () => {
  const phone = await app.openPhone('/subPackages/TUI-Chat/chat')
  await phone.waitForURL('**/tui_packages/TUI-Login/login')
  await phone.context().close()
})

it('keeps covered pages as they were, through arrows, browser back and a reload', async () => {
  const phone = await app.phoneOf('linxm')
  await phone.getByRole('tab', { name: '我' }).click()
  for (const from of ['chenyn', 'zhaozx', 'sunrx']) {
    await followNotice(phone, from, 'linxm')
    await field(phone).fill(`给${from}`)
  }

  await back(phone)
  await title(phone, '赵子轩')
  expect(await field(phone).inputValue()).toBe('给zhaozx')
  await phone.goBack()
  await title(phone, '陈一诺')
  expect(await field(phone).inputValue()).toBe('给chenyn')

  await followNotice(phone, 'sunrx', 'linxm')
  await phone.reload()
  await title(phone, '孙若溪')
  await back(phone)
  await title(phone, '陈一诺')
  await back(phone)
  await phone.waitForURL('**/pages/tabbar/tabbar')
  expect(app.errors).toEqual([])
})

it('leaves nothing open when the session ends', async () => {
  const phone = await app.phoneOf('linxm')
  await phone.getByRole('tab', { name: '我' }).click()
  await followNotice(phone, 'chenyn', 'linxm')
  app.services.sessions.endAllOf(userOf('linxm').userId)
  await back(phone)
  await phone.waitForURL('**/tui_packages/TUI-Login/login')
  await expect.poll(() => phone.locator('section.page').count()).toBe(1)
})

it('takes up a newer app when its own files are gone', async () => {
  const phone = await app.phoneOf('linxm')
  await phone.getByRole('tab', { name: '我' }).click()
  await phone.route('**/assets/**', route => route.fulfill({ status: 404 }))
  const reload = phone.waitForEvent('domcontentloaded')
  await phone.getByRole('button', { name: '隐私政策' }).click()
  await reload
})
