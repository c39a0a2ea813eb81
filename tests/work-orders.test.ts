import { afterAll, beforeAll, expect, it } from 'vitest'
import { openOnMonday } from './workOrders'

let company: Awaited<ReturnType<typeof openOnMonday>>
beforeAll(async () => {
  company = await openOnMonday()
})
afterAll(() => company.app.close())

const title = '机房巡检'

it('leads a repeating work order from its initiator through reports and a transfer to the score', async () => {
  const lin = await company.phoneOf('linxm')
  await lin.page().getByRole('button', { name: '新增' }).click()
  await lin.phone.waitForURL('**/add/index')
  await lin.write(title, '陈一诺', '赵子轩')

  const chen = await company.phoneOf('chenyn')
  await chen.find('我负责的', title)
  await chen.tab('未开始(1)').waitFor()
  async function report(percent: number) {
    await chen.person('陈一诺').getByRole('button', { name: '进度' }).click()
    const slider = chen.popup.locator('.van-slider')
    const { width, height } = (await slider.boundingBox())!
    await slider.click({ position: { x: (width - 1) * (percent / 100), y: height / 2 } })
    await chen.popup.getByText(`${percent}%`, { exact: true }).waitFor()
    await chen.confirm()
    await chen.phone.getByText('更新成功').waitFor()
  }
  await report(50)
  await chen.tab('进行中(1)').click()
  await chen.person('陈一诺').getByText('50%').waitFor()
  await report(100)
  await chen.tab('已完成(1)').click()
  await chen.person('陈一诺').getByText('已完成').waitFor()
  await chen.tab(/我负责的$/).waitFor()

  const zhao = await company.phoneOf('zhaozx')
  await zhao.find('我负责的', title)
  await zhao.person('赵子轩').getByRole('button', { name: '转派' }).click()
  await zhao.popup.getByText('单次转派').click()
  await zhao.popup.getByPlaceholder('搜索姓名').fill('孙若溪')
  await zhao.popup.getByRole('radio', { name: '孙若溪' }).click()
  await zhao.confirm()
  await zhao.card.waitFor({ state: 'detached' })

  const sun = await company.phoneOf('sunrx')
  await sun.find('我负责的', title)
  await sun.tab('未开始(1)').waitFor()
  await sun.tab(/我负责的\s*1$/).waitFor()

  // One of the two is done: for the initiator the work order is underway.
  await lin.find('我发起的', title)
  await lin.tab('进行中(1)').waitFor()
  await lin.person('孙若溪').getByText('未开始').waitFor()
  await lin.person('陈一诺').getByRole('button', { name: '评分' }).click()
  for (const rate of await lin.popup.locator('.van-rate').all()) await rate.getByRole('radio').nth(4).click()
  await lin.confirm()
  await lin.person('陈一诺').getByText('已复核').waitFor()
  await lin.card.getByText(title).click()
  await lin.phone.waitForURL('**/info/index**')
  await lin.tab('陈一诺').click()
  await expect.poll(() => lin.page().locator('.van-rate').count()).toBe(3)

  expect(['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(name => company.noticesOf(name, title))).toEqual([
    [],
    ['new', 'completed', 'scored'],
    ['new'],
    ['transferred'],
  ])
  expect(company.app.errors).toEqual([])
}, 60_000)
