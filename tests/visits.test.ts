import { afterAll, expect, it } from 'vitest'
import { approvalsOf } from '../server/approvals/approvals'
import { startApp, waitForTitle } from './app'
import { crmActions } from './crmActions'

const app = await startApp()
afterAll(app.close)

async function phoneOf(userName: string) {
  const actions = crmActions(await app.phoneOf(userName))
  return { ...actions, hours: (count: string) => actions.line('总时长').getByRole('textbox').fill(count) }
}

type Phone = Awaited<ReturnType<typeof phoneOf>>

/** Fills in the form of a new visit, except for its duration in hours. */
async function plan({ phone, page, popup, line, tap, choose }: Phone, purpose: string) {
  await phone.goto(`${app.url}/custom_packages/visitPlan/index`)
  await waitForTitle(phone, '拜访计划')
  await tap('新增')
  // The address changes with the customer.
  for (const [customer, address] of [
    ['绿野酒店', '杭州市上城区延安路 155 号'],
    ['北辰制造', '苏州市工业园区星湖街 328 号'],
  ]) {
    await choose('拜访客户', customer)
    await line('拜访地址').getByText(address).waitFor()
  }
  await choose('客户联系人', '韩立群')
  for (const [end, year] of [
    ['开始时间', 0],
    ['结束时间', 1],
  ] as const) {
    await line('拜访时间').getByText(end).click()
    const wheel = popup().getByRole('button', { name: `${new Date().getFullYear() + year}年` })
    await wheel.dispatchEvent('click')
    await popup().getByRole('button', { name: '确认' }).click()
    await popup().first().waitFor({ state: 'detached' })
  }
  await line('拜访目的').getByRole('textbox').fill(purpose)
  await line('理由').getByRole('textbox').fill(purpose)
  return page().locator('article', { hasText: purpose })
}

it('plans a visit with a colleague, who accepts in the chat', async () => {
  const lin = await phoneOf('linxm')
  const card = await plan(lin, '检修两台设备')
  // Opening the map keeps the address.
  const address = lin.line('拜访地址').getByText('苏州市工业园区星湖街 328 号')
  await address.click()
  await lin.page().getByText('地图上的位置').waitFor()
  await lin.tap('确定')
  await address.waitFor()
  await lin.line('同行人').locator('.field > button').click()
  await lin.popup().getByPlaceholder('搜索姓名').fill('陈一诺')
  await lin.popup().getByRole('checkbox', { name: '陈一诺' }).click()
  await lin.tap('确定(1)')
  await lin.tap('确定')
  await lin.page().getByText('时长小于0').waitFor()
  // The visit and its approval keep their changes after a reload.
  await lin.phone.reload()
  await lin.hours('3')
  await lin.tap('确定')
  await card.getByText('同行人：陈一诺').waitFor()

  const chen = await phoneOf('chenyn')
  await app.openChat(chen.phone, 'linxm')
  await chen.tap('确定同行')
  await chen.popup().getByRole('button', { name: '确定' }).click()
  await chen.page().getByText('已确认同行！').click()
  await waitForTitle(chen.phone, '拜访详情')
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

it('creates one approval for a visit, even if its form is submitted several times', async () => {
  const { services } = app
  const lin = await phoneOf('linxm')
  const card = await plan(lin, '交付备件')
  const save = '**/visitingRecord/addOrUpd'
  await lin.phone.route(save, route => route.fulfill({ json: { code: 1001, msg: '稍后再试' } }))
  const requests = () =>
    approvalsOf(services)
      .records.list({ ownerId: services.people.byUserName('linxm').userId })
      .filter(({ AdOutingRecord }) => AdOutingRecord?.reason === '交付备件')
      .map(({ status, AdOutingRecord }) => [AdOutingRecord!.duration, status])
  const submitAndFail = async () => {
    const answer = lin.phone.waitForResponse(save)
    await lin.tap('确定')
    await answer
    await lin.page().getByRole('button', { name: '确定', exact: true, disabled: false }).waitFor()
  }
  await lin.hours('3')
  await submitAndFail()
  await submitAndFail()
  expect(requests()).toEqual([[180, 1]])
  // Saving the changed form replaces the approval.
  await lin.hours('4')
  await lin.phone.unroute(save)
  await lin.tap('确定')
  await card.getByText('待审批').waitFor()
  expect(requests()).toEqual([
    [240, 1],
    [180, 4],
  ])
  expect(app.errors).toEqual([])
})
