import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { TYPES } from '../src/chat/client/types'
import { sendText, startApp, waitForTitle, top } from './app'
import { openFlakyProxy } from './flakyProxy'

const app = await startApp()
const proxy = await openFlakyProxy(Number(new URL(app.url).port))
const address = `http://127.0.0.1:${proxy.port}`
afterAll(async () => {
  proxy.close()
  await app.close()
})
const { chat, people } = app.services
const [lin, chen] = ['linxm', 'chenyn'].map(name => people.byUserName(name).userCode)

const appendMessage = (from: string, to: string, text: string) =>
  chat.threads.append({
    ID: `said ${text}`,
    from,
    to,
    conversationType: TYPES.C2C,
    type: TYPES.TEXT,
    payload: { text },
  })
const message = (phone: Page, text: string) =>
  top(phone).getByRole('article').filter({ hasText: text }).last()
async function chooseAction(phone: Page, text: string, entry: string) {
  await message(phone, text).locator('.bubble').dispatchEvent('pointerdown')
  await phone.locator('menu').getByRole('button', { name: entry, exact: true }).click()
}
const seeText = (phone: Page, text: string) => phone.getByText(text).last().waitFor()

/** Scrolls up (-1) or down (1) until the message is loaded. */
const scrollTo = (phone: Page, text: string, direction: -1 | 1) =>
  expect
    .poll(async () => {
      await top(phone)
        .locator('.messages .list')
        .evaluate((area, direction) => area.scrollBy(0, direction * 100_000), direction)
      return message(phone, text).count()
    })
    .toBe(1)

/** Closes the app, calls `whileClosed`, and opens the app again. */
async function restart(phone: Page, whileClosed: () => unknown) {
  const path = new URL(phone.url()).pathname + new URL(phone.url()).search
  const context = phone.context()
  await phone.close()
  await whileClosed()
  const next = await context.newPage()
  await next.goto(address + path)
  return next
}

it('recalls, deletes and forwards messages once the connection is back, even if the app was restarted', async () => {
  for (let index = 1; index <= 60; index++) appendMessage(chen, lin, `第${index}条`)
  for (const text of ['说错了', '不要了']) appendMessage(lin, chen, text)
  let phone = await app.phoneOf('linxm', address)
  const other = await app.phoneOf('chenyn')
  await app.openChat(other, 'linxm')
  await app.openChat(phone, 'chenyn')
  await message(phone, '不要了').waitFor()
  await chooseAction(phone, '不要了', '多选')
  await scrollTo(phone, '第1条', -1)
  await top(phone).getByRole('checkbox', { name: '全选' }).click()
  await top(phone).getByRole('button', { name: '逐一转发' }).click()
  await waitForTitle(phone, '选择会话')
  proxy.goOffline()
  await top(phone).getByRole('button', { name: '赵子轩' }).first().click()
  await seeText(phone, '网络未连接，恢复后自动发送')
  await top(phone).getByRole('button', { name: '取消' }).click()
  await scrollTo(phone, '不要了', 1)
  await chooseAction(phone, '说错了', '撤回')
  await seeText(phone, '网络未连接，恢复后自动撤回')
  await chooseAction(phone, '不要了', '删除')
  await phone.getByRole('button', { name: '删除', exact: true }).last().click()
  await seeText(phone, '网络未连接，恢复后自动删除')

  phone = await restart(phone, proxy.goOnline)
  await top(other).getByText('对方撤回了一条消息').waitFor()
  await message(phone, '不要了').waitFor({ state: 'detached' })
  await message(other, '不要了').waitFor()
  await phone.goto(
    `${address}/subPackages/TUI-Chat/chat?conversationID=C2C${people.byUserName('zhaozx').userCode}`,
  )
  await message(phone, '第60条').waitFor()
  expect(app.errors).toEqual([])
})

it('shows all notices that were missed offline, one after the other, but no recalled messages', async () => {
  const phone = await app.phoneOf('sunrx', address)
  await phone.goto(`${address}/subPackages/report/index`)
  await phone.waitForLoadState('networkidle')
  proxy.goOffline()
  for (const text of ['客户评审，09:30 开始', '给绿植浇水'])
    chat.write(people.byUserName('sunrx').userId, text)
  const other = await app.phoneOf('chenyn')
  await app.openChat(other, 'sunrx')
  for (const text of ['在吗', '说错人了']) await sendText(other, text)
  await chooseAction(other, '说错人了', '撤回')
  await seeText(other, '消息撤回成功')
  proxy.goOnline()
  const notice = phone.locator('.banner')
  for (const text of ['客户评审，09:30 开始', '给绿植浇水', '在吗']) await notice.getByText(text).waitFor()
  await expect.poll(() => notice.count()).toBe(0)
})
