import { afterAll, expect, it } from 'vitest'
import { startApp, waitForTitle, top } from './app'

/** A Wednesday. */
const now = new Date(2025, 2, 5, 10).getTime()
const app = await startApp({ now: () => now })
afterAll(app.close)

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.clock.install({ time: now })
  const page = () => top(phone)
  const popup = () => page().locator('.van-popup').filter({ visible: true })
  const button = (name: string) => page().getByRole('button', { name, exact: true })
  return {
    phone,
    page,
    popup,
    button,
    /** Turns some wheels of the open picker. The others stay. */
    async turn(...values: string[]) {
      for (const name of values)
        await popup().getByRole('button', { name, exact: true }).dispatchEvent('click')
      await popup().getByRole('button', { name: '确认' }).click()
      await popup().waitFor({ state: 'hidden' })
    },
    open: (path: string) => phone.goto(app.url + path),
    seeText: (text: string) => phone.getByText(text).last().waitFor(),
  }
}

it('notifies the initiator of a work order when it is done', async () => {
  const lin = await phoneOf('linxm')
  await lin.open('/work_order_packages/add/index')
  await lin.button('请选择').first().click()
  await lin.popup().getByPlaceholder('搜索姓名').fill('陈一诺')
  await lin.popup().getByText('陈一诺').click()
  await lin.popup().getByRole('button', { name: '确定' }).click()
  await lin.page().getByPlaceholder('请输入标题').fill('订会议室')
  await lin.button('结束时间').click()
  await lin.popup().getByText('星期三').waitFor()
  await lin.turn('7日', '18时')
  // The picker opens at the start time, which is now.
  await lin.button('2025-03-05 10:00').click()
  await lin.turn('11时')
  await lin.button('2025-03-05 11:00').waitFor()
  await lin.button('2025-03-07 18:00').waitFor()
  await lin.page().getByLabel('天', { exact: true }).fill('1')
  await lin.page().getByText('结束时间已改为 2025-03-06 18:00').waitFor()
  await lin.button('确定').click()

  const chen = await phoneOf('chenyn')
  await chen.open('/work_order_packages/list/newIndex')
  await chen.page().getByRole('tab', { name: '我负责的' }).click()
  await chen.page().getByRole('tab', { name: '未开始' }).click()
  const card = chen.page().locator('article', { hasText: '订会议室' })
  await card.getByRole('button', { name: '进度' }).click()
  const slider = chen.popup().locator('.van-slider')
  const { width, height } = (await slider.boundingBox())!
  await slider.click({ position: { x: width - 1, y: height / 2 } })
  await chen.popup().getByText('100%', { exact: true }).waitFor()
  await chen.popup().getByRole('button', { name: '确定' }).click()
  await chen.seeText('更新成功')

  await app.openChat(lin.phone, 'chenyn')
  await lin.page().getByText('已完成工单').waitFor()
  await lin.page().getByText('订会议室').click()
  await lin.phone.waitForURL('**/info/index**')
  expect(app.errors).toEqual([])
})

it('tells the requester of a leave why it was rejected', async () => {
  const chen = await phoneOf('chenyn')
  await chen.open('/examine_packages/examine/index')
  await chen.button('新增').click()
  await chen.page().getByText('年假申请', { exact: true }).click()
  await chen.page().getByPlaceholder('请输入标题').fill('看牙')
  await chen.button('请选择').first().click()
  await chen.turn('10日', '9时')
  // The picker for the end time opens at the start time.
  await chen.button('请选择').first().click()
  await chen.popup().getByText('星期一').waitFor()
  await chen.turn('18时')
  await chen.page().getByPlaceholder('请输入理由').fill('看牙')
  await chen.button('提交').click()
  await waitForTitle(chen.phone, '工作流')
  await chen.page().getByText('看牙').waitFor()

  const lin = await phoneOf('linxm')
  await app.openChat(lin.phone, 'chenyn')
  await lin.page().getByText('看牙').click()
  await lin.button('驳回').click()
  await lin.phone.getByPlaceholder('请输入内容').fill('当天发版，请改期')
  await lin.phone.getByRole('button', { name: '确认', exact: true }).click()
  await lin.seeText('编辑成功')

  await app.openChat(chen.phone, 'linxm')
  await chen.page().getByText('驳回原因：当天发版，请改期').waitFor()
  expect(app.errors).toEqual([])
})
