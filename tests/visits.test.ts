import { afterAll, expect, it } from 'vitest'
import { startApp, title, top } from './app'

const app = await startApp()
afterAll(app.close)

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  const page = () => top(phone)
  const popup = () => page().locator('.van-popup').filter({ visible: true })
  const field = (label: string) =>
    page()
      .locator('.van-field')
      .filter({ has: phone.locator('.van-field__label', { hasText: label }) })
  return {
    phone,
    page,
    popup,
    field,
    tap: (name: string) => page().getByRole('button', { name, exact: true }).click(),
    async choose(label: string, option: string) {
      await field(label).locator('.field > button').click()
      await popup().getByText(option, { exact: true }).click()
      await popup().waitFor({ state: 'detached' })
    },
  }
}

it('plans a visit with a colleague, who accepts in the chat', async () => {
  const lin = await phoneOf('linxm')
  await lin.phone.goto(`${app.url}/custom_packages/visitPlan/index`)
  await title(lin.phone, '拜访计划')
  await lin.tap('新增')
  await lin.choose('拜访客户', '北辰制造')
  await lin.choose('客户联系人', '韩立群')
  await lin.field('拜访时间').getByText('开始时间').click()
  await lin.popup().getByRole('button', { name: '确认' }).click()
  await lin.popup().waitFor({ state: 'detached' })
  await lin.field('拜访时间').getByText('结束时间').click()
  const nextYear = lin.popup().getByRole('button', { name: `${new Date().getFullYear() + 1}年` })
  await nextYear.dispatchEvent('click')
  await lin.popup().getByRole('button', { name: '确认' }).click()
  await lin.popup().waitFor({ state: 'detached' })
  await lin.field('同行人').locator('.field > button').click()
  await lin.popup().getByPlaceholder('搜索姓名').fill('陈一诺')
  await lin.popup().getByRole('checkbox', { name: '陈一诺' }).click()
  await lin.tap('确定(1)')
  await lin.field('拜访目的').getByRole('textbox').fill('检修两台设备')
  await lin.tap('确定')
  await lin.page().getByText('时长小于0').waitFor()
  // What was written outlives a reload of the app, in both forms.
  await lin.phone.reload()
  await lin.field('总时长').getByRole('textbox').fill('3')
  await lin.field('理由').getByRole('textbox').fill('检修')
  await lin.tap('确定')
  await lin.page().locator('article', { hasText: '检修两台设备' }).getByText('同行人：陈一诺').waitFor()

  const chen = await phoneOf('chenyn')
  await app.openChat(chen.phone, 'linxm')
  await chen.tap('确定同行')
  await chen.popup().getByRole('button', { name: '确定' }).click()
  await chen.page().getByText('已确认同行！').click()
  await title(chen.phone, '拜访详情')
  await chen.page().getByText('确认同行', { exact: true }).waitFor()
  expect(await chen.page().getByText('待审批').count()).toBe(2)

  const sun = await phoneOf('sunrx')
  const { id } = app.services.db
    .prepare(`select id from records where kind = 'customer' and data like '%北辰制造%'`)
    .get() as { id: string }
  await sun.phone.goto(`${app.url}/custom_packages/details/index?id=${id}`)
  await sun.page().getByRole('tab', { name: '拜访' }).click()
  await sun.page().getByText('检修两台设备').click()
  await sun.page().getByText('确认同行', { exact: true }).waitFor()
  await sun.page().getByRole('button', { name: '返回' }).last().click()
  await sun.page().getByPlaceholder('内容搜索').waitFor()
  expect(await sun.page().getByRole('button', { name: '新增' }).count()).toBe(0)
  expect(app.errors).toEqual([])
})
