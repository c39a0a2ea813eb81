import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { messageField, openTab, sendText, startApp, top } from './app'
import { openFlakyProxy } from './flakyProxy'

let clockOffset = 0
const app = await startApp({ now: () => Date.now() + clockOffset })
afterAll(app.close)

/** The numbered messages on the page, in order. */
const numbers = async (phone: Page) => (await top(phone).innerText()).match(/第.条/g)?.join('')

it('delivers messages in both directions, also after a lost connection, and shows notices', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const lin = await app.phoneOf('linxm')
  const chen = await app.phoneOf('chenyn', `http://127.0.0.1:${proxy.port}`)

  // The list of conversations would show no notice.
  await openTab(chen, '我')
  await lin.clock.install()
  await app.openChat(lin, 'chenyn')
  await sendText(lin, '第一条')
  await chen.getByRole('button', { name: '林小满 第一条' }).click()
  await messageField(chen).waitFor()
  await expect.poll(() => numbers(chen)).toBe('第一条')

  proxy.goOffline()
  await chen.context().setOffline(true)
  for (const text of ['第二条', '第三条']) await sendText(lin, text)
  for (const text of ['第四条', '第五条']) await sendText(chen, text)
  await chen.waitForTimeout(10_000)
  proxy.goOnline()
  await chen.context().setOffline(false)
  for (const phone of [lin, chen])
    await expect.poll(() => numbers(phone)).toBe('第一条第二条第三条第四条第五条')

  // Messages get a date when the chat stays open past midnight.
  await lin.clock.fastForward('24:00:00')
  const third = top(lin).locator('article', { hasText: '第三条' })
  await third.getByText(/\d日 \d\d:\d\d/).waitFor()
  expect(app.errors).toEqual([])
  proxy.close()
})

it('resumes the chat after a phone was offline for more than a week', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const zhao = await app.phoneOf('zhaozx')
  const wu = await app.phoneOf('wujj', `http://127.0.0.1:${proxy.port}`)
  await app.openChat(zhao, 'wujj')
  await app.openChat(wu, 'zhaozx')
  await sendText(zhao, '第一条')
  await expect.poll(() => numbers(wu)).toBe('第一条')

  proxy.goOffline()
  for (const text of ['第二条', '第三条']) await sendText(zhao, text)
  await expect.poll(() => numbers(zhao)).toBe('第一条第二条第三条')
  clockOffset += 8 * 24 * 3600_000
  proxy.goOnline()
  await sendText(wu, '第四条')
  for (const phone of [zhao, wu]) await expect.poll(() => numbers(phone)).toBe('第一条第二条第三条第四条')
  expect(app.errors).toEqual([])
  proxy.close()
})

it('keeps unsent messages when the app is closed offline, and sends each once', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const lin = await app.phoneOf('linxm')
  const wu = await app.phoneOf('wujj', `http://127.0.0.1:${proxy.port}`)
  await app.openChat(lin, 'wujj')
  await app.openChat(wu, 'linxm')
  // The first touch loads the styles of toasts, which are needed offline.
  const fetched = wu.waitForResponse(/vantToasts.*css/)
  await messageField(wu).click()
  await (await fetched).finished()
  proxy.loseResponses()
  await sendText(wu, '第一条')
  await expect.poll(() => numbers(lin)).toBe('第一条')
  proxy.goOffline()
  for (const text of ['第二条', '第三条']) await sendText(wu, text)
  await messageField(wu).fill('第四条')
  await top(wu).getByText('未连接').waitFor()
  await wu.close()

  proxy.goOnline()
  const again = await wu.context().newPage()
  await again.goto(`http://127.0.0.1:${proxy.port}`)
  await app.openChat(again, 'linxm')
  await expect.poll(() => messageField(again).inputValue()).toBe('第二条\n第三条\n第四条')
  expect(await numbers(again)).toBe('第一条')
  // The search also finds the first message, although the app was closed before its response arrived.
  const codeOf = (userName: string) => app.services.people.byUserName(userName).userCode
  const found = () => app.services.chat.history.search(codeOf('linxm'), ['第一条'], 10)
  await expect.poll(async () => (await found()).map(({ sender }) => sender)).toContain(codeOf('wujj'))
  await top(again).getByRole('button', { name: '发送', exact: true }).click()
  for (const phone of [lin, again]) await expect.poll(() => numbers(phone)).toBe('第一条第二条第三条第四条')
  expect(app.errors).toEqual([])
  proxy.close()
})
