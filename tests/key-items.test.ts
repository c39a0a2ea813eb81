import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { back, openTab, say, startApp, title, top } from './app'

const app = await startApp()
afterAll(app.close)

const button = (phone: Page, name: string) => top(phone).getByRole('button', { name, exact: true })
const card = (phone: Page, text: string) =>
  top(phone).getByRole('article').filter({ hasText: '来源' }).filter({ hasText: text })
const cards = (phone: Page) => top(phone).getByRole('article').locator('h3').allTextContents()
const tab = (phone: Page, name: string) => top(phone).getByRole('tab', { name, exact: true })

it('keeps what matters in one list, where it is pinned, starred, found and done', async () => {
  const lin = await app.phoneOf('linxm')
  await app.openChat(lin, 'chenyn')
  await say(lin, '周五前把合同发给海川商贸')
  await top(lin).getByRole('article').last().locator('.bubble').dispatchEvent('pointerdown')
  await lin.locator('menu').getByRole('button', { name: '重点', exact: true }).click()
  await button(lin, '确定').click()
  await button(lin, '重点(1)').click()
  await card(lin, '海川商贸').click()
  await title(lin, '重点详情')
  await top(lin).getByRole('heading', { name: '周五前把合同发给海川商贸' }).waitFor()

  await lin.goto(app.url)
  await openTab(lin, '工作台')
  await top(lin).getByRole('button', { name: '重点 要紧的事' }).click()
  await title(lin, '重点列表')
  await button(lin, '新增').click()
  await top(lin).getByPlaceholder('请输入重点内容').fill('  ')
  await button(lin, '确定').click()
  await top(lin).getByText('请输入重点内容', { exact: true }).waitFor()
  // A long text with the signs that addresses are made of.
  await top(lin)
    .getByPlaceholder('请输入重点内容')
    .fill(`预算 100% & 税=?#${'很长'.repeat(450)}`)
  await button(lin, '确定').click()
  await tab(lin, '进行中(2)').waitFor()
  expect(await cards(lin)).toEqual([expect.stringContaining('预算'), expect.stringContaining('合同')])

  await card(lin, '合同').getByRole('radio').nth(3).click()
  await card(lin, '合同').getByRole('button', { name: '置顶', exact: true }).click()
  await card(lin, '合同').getByRole('button', { name: '取消置顶' }).waitFor()
  expect((await cards(lin))[0]).toContain('合同')

  await button(lin, '搜索').click()
  await top(lin).getByPlaceholder('搜索').fill('税=?#')
  await card(lin, '预算').click()
  await lin.reload()
  await top(lin).getByRole('heading', { name: '预算 100% & 税=?#' }).waitFor()
  await back(lin)
  await top(lin).getByPlaceholder('搜索').fill('合同')
  await card(lin, '合同').getByRole('button', { name: '更多操作' }).click()
  await button(lin, '完成').click()
  await card(lin, '合同').getByText('已完成').waitFor()
  await back(lin)
  await tab(lin, '已完成(1)').click()
  const done = card(lin, '合同')
  await done.getByRole('radio', { checked: true }).nth(3).waitFor()
  expect(await done.getByRole('radio', { checked: true }).count()).toBe(4)
  expect(app.errors).toEqual([])
})
