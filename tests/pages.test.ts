import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { TYPES } from '@/chat/client/types'
import { goBack, fillAccount, messageField, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const { people, push, sessions } = app.services

/**
 * Sends a push notice to Lin's phone and taps it, which opens the chat on top of the current page. Don't call this at
 * the list of conversations, where no notices are shown.
 */
async function followNotice(phone: Page, from: string) {
  const [sender, lin] = [from, 'linxm'].map(userName => people.byUserName(userName))
  const message = { conversationType: TYPES.C2C, from: sender.userCode, to: lin.userCode }
  push.send(lin.userCode, { title: sender.nickName, text: '在吗', ...message })
  await phone.getByRole('button', { name: `${sender.nickName} 在吗` }).click()
  await waitForTitle(phone, sender.nickName)
}

it('opens the sign-in page without a session, whatever the address', async () => {
  // Guests can only open shared articles if the build has an account for guests.
  for (const path of ['/subPackages/TUI-Chat/chat', '/knowledge_packages/knowledge/details?shareType=app']) {
    const phone = await app.openPhone(path)
    await phone.waitForURL('**/tui_packages/TUI-Login/login')
    await phone.context().close()
  }
})

it('keeps the user signed in after a reload', async () => {
  const phone = await app.phoneOf('chenyn')
  await phone.reload()
  await top(phone).getByText('陈一诺').waitFor()
  expect(app.errors).toEqual([])
})

it('restores covered pages with the back buttons of app and browser, and after a reload', async () => {
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '我')
  for (const from of ['chenyn', 'zhaozx', 'sunrx']) {
    await followNotice(phone, from)
    await messageField(phone).fill(`给${from}`)
  }

  await goBack(phone)
  await waitForTitle(phone, '赵子轩')
  expect(await messageField(phone).inputValue()).toBe('给zhaozx')
  await phone.goBack()
  await waitForTitle(phone, '陈一诺')
  expect(await messageField(phone).inputValue()).toBe('给chenyn')

  await followNotice(phone, 'sunrx')
  await phone.reload()
  await waitForTitle(phone, '孙若溪')
  await goBack(phone)
  await waitForTitle(phone, '陈一诺')
  await goBack(phone)
  await phone.waitForURL('**/pages/tabbar/tabbar')
  expect(app.errors).toEqual([])
})

it('does not restore the state of another page when a page is opened by its address', async () => {
  const phone = await app.phoneOf('linxm')
  await app.openChat(phone, 'gaoyh')
  await messageField(phone).fill('周五前核对三月的报销单据')
  await top(phone).getByRole('button', { name: '工单', exact: true }).click()
  const form = phone.getByText('新增工单')
  await form.waitFor()
  await phone.reload()
  await form.waitFor()

  await phone.goBack()
  await app.openChat(phone, 'sunrx')
  await waitForTitle(phone, '孙若溪')
  await messageField(phone).waitFor()
  expect(await form.count()).toBe(0)
  await phone.context().close()
})

it('closes all pages when the session ends', async () => {
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '我')
  await followNotice(phone, 'chenyn')
  sessions.endAllOf(people.byUserName('linxm').userId)
  await goBack(phone)
  await phone.waitForURL('**/tui_packages/TUI-Login/login')
  await expect.poll(() => phone.locator('section.page').count()).toBe(1)
})

it('reloads to get a newer version if its own files are gone', async () => {
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '我')
  await phone.route('**/assets/**', route => route.fulfill({ status: 404 }))
  const reload = phone.waitForEvent('domcontentloaded')
  await phone.getByRole('button', { name: '隐私政策' }).click()
  await reload
})

it('signs in and opens pages although requests for their files have failed', async () => {
  const phone = await app.openPhone('/')
  /** Blocks a file until the app is reloaded, like older browsers, which don't repeat a failed import. */
  const blockFile = (file: string) => {
    let isLost = true
    phone.on('request', request => (isLost &&= !request.isNavigationRequest()))
    return phone.route(`**/assets/${file}`, route => (isLost ? route.abort() : route.continue()))
  }
  await blockFile('TabPage-*.js')
  await fillAccount(phone, 'chenyn')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  await openTab(phone, '我')
  await blockFile('WebViewPage-*.js')
  const reload = phone.waitForEvent('domcontentloaded')
  await phone.getByRole('button', { name: '隐私政策' }).click()
  await reload
  await openTab(phone, '我')
  await phone.getByRole('button', { name: '隐私政策' }).click()
  await waitForTitle(phone, '隐私政策')

  // A file that stays missing causes only one reload.
  await goBack(phone)
  await phone.route('**/assets/ClockInPage-*.js', route => route.fulfill({ status: 404 }))
  const secondReload = phone.waitForEvent('domcontentloaded')
  await phone.getByRole('button', { name: '打卡' }).click()
  await secondReload
  await openTab(phone, '我')
  await phone.getByRole('button', { name: '打卡' }).click()
  await phone.getByText('页面加载失败，请检查网络或刷新后重试').waitFor()
})

it('starts the chat although the first request for one of its files has failed', async () => {
  const phone = await app.phoneOf('linxm')
  await phone.route('**/assets/chat-*.css', route => route.abort(), { times: 1 })
  await phone.reload()
  await top(phone).getByText('客户端小组').waitFor()
})
