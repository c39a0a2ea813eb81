import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { goBack, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const button = (phone: Page, name: string) =>
  top(phone).getByRole('button', { name, exact: true }).filter({ visible: true }).last()
const field = (phone: Page, label: string) => top(phone).locator('.van-field').filter({ hasText: label })
const card = (phone: Page, text: string) => top(phone).getByRole('article').filter({ hasText: text })

/** Opens the latest reminder in the company's chat. */
async function openReminder(phone: Page, text: string) {
  await app.openChat(phone)
  await top(phone).getByRole('button').filter({ hasText: text }).last().click()
}

it('reminds colleagues in their chats at once, and makes the task a monthly one', async () => {
  const lin = await app.phoneOf('linxm')
  await openReminder(lin, '核对周期事务')
  await waitForTitle(lin, '周期事务')

  await button(lin, '新增').click()
  await top(lin).getByPlaceholder('请输入链接地址').fill('/subPackages/report/index')
  await top(lin).getByPlaceholder('请输入内容').fill('写周报 <b>\n五点之前')
  await top(lin).getByText('指定成员').click()
  await field(lin, '被提醒：').getByRole('button', { name: '林小满' }).click()
  const tree = top(lin).locator('.van-popup').filter({ hasText: '晨光科技' })
  await tree.getByText('客户端组').click()
  await tree.getByRole('button', { name: '确定' }).click()
  await tree.waitFor({ state: 'hidden' })
  await field(lin, '被提醒：').getByText('林小满,陈一诺,赵子轩').waitFor()
  await button(lin, '确定').click()
  await card(lin, '写周报').getByText('状态：禁用').waitFor()

  const chen = await app.phoneOf('chenyn')
  await openReminder(chen, '写周报 <b>')
  await waitForTitle(chen, '成果汇报')

  // Changes the task to a monthly reminder, and removes one of the people.
  await card(lin, '写周报').getByRole('button', { name: '被提醒人列表' }).click()
  await waitForTitle(lin, '被提醒人列表')
  await top(lin).getByPlaceholder('搜索').fill('陈')
  await button(lin, '删除').click()
  await button(lin, '确定').click()
  await top(lin).getByText('暂无数据').waitFor()
  await goBack(lin)
  await waitForTitle(lin, '周期事务')
  await card(lin, '写周报').getByRole('button', { name: '编辑' }).click()
  await field(lin, '被提醒：').getByText('林小满,赵子轩').waitFor()
  await top(lin).getByText('月', { exact: true }).first().click()
  await button(lin, '确定').click()
  await field(lin, '触发时间：').getByText('请选择触发时间').waitFor()
  await button(lin, '31').click()
  // Phone browsers reload pages that were in the background for a while.
  await lin.reload()
  await top(lin).getByText('提醒时间会默认为该月份最后一天').waitFor()
  await button(lin, '确定').click()
  await card(lin, '写周报').getByText('状态：启用').waitFor()

  // Two users can switch the task off, although the second sees an old state.
  const zhou = await app.phoneOf('zhoumy')
  await zhou.goto(lin.url())
  await card(zhou, '写周报').getByText('状态：启用').waitFor()
  for (const phone of [zhou, lin]) {
    await card(phone, '写周报').getByRole('button', { name: '禁用' }).click()
    await button(phone, '确定').click()
    await card(phone, '写周报').getByText('状态：禁用').waitFor()
  }
  await card(lin, '写周报').getByRole('button', { name: '删除' }).click()
  await button(lin, '确定').click()
  await card(lin, '写周报').waitFor({ state: 'detached' })
  expect(app.errors).toEqual([])
})
