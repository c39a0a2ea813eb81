import { afterAll, expect, it } from 'vitest'
import { checkOrder, orderForm } from '../server/work-orders/requests'
import { workOrdersOf } from '../server/work-orders/workOrders'
import { addStaff, idsOfStaff } from './largeCompany'
import { openOnMonday } from './workOrders'

const company = await openOnMonday()
afterAll(company.app.close)

const title = '机房巡检'

it('takes a repeating work order through reports, a transfer and the scoring', async () => {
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

  // One of two people is done, so the work order is in progress.
  await lin.find('我发起的', title)
  await lin.tab('进行中(1)').waitFor()
  await lin.person('孙若溪').getByText('未开始').waitFor()
  await lin.person('陈一诺').getByRole('button', { name: '评分' }).click()
  for (const rate of await lin.popup.locator('.van-rate').all()) await rate.getByRole('radio').nth(4).click()
  await lin.confirm()
  await lin.popup.waitFor({ state: 'hidden' })
  // If the list changed after the popup has closed, the next tap could hit the wrong person.
  expect(await lin.person('陈一诺').getByText('已复核').count()).toBe(1)
  await lin.card.getByText(title).click()
  await lin.phone.waitForURL('**/info/index**')
  await lin.tab('陈一诺').click()
  await expect.poll(() => lin.page().locator('.van-rate').count()).toBe(3)

  expect(['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(name => company.noticesOf(name, title))).toEqual([
    ['completed'],
    ['new', 'scored'],
    ['new'],
    ['transferred'],
  ])
  expect(company.app.errors).toEqual([])
})

it('turns a quick note into a work order, and changes its people', async () => {
  const note = '周三下午启明医疗演示，带转接头'
  const { phone, page, card, popup, person, tab, confirm, tickPeople } = await company.phoneOf('linxm')
  const filter = async (type: string) => {
    await page().getByText('筛选').click()
    await popup.getByText(type, { exact: true }).click()
    await confirm()
  }
  const done = (text: string) => phone.getByText(text).waitFor()

  await filter('闪记')
  await tab('未开始(1)').click()
  await person('林小满').getByRole('button', { name: '转工单' }).click()
  const wheels = page().locator('.van-picker').filter({ visible: true })
  await popup.getByText('开始时间').click()
  await wheels.getByText('确认').click()
  await popup.getByText('结束时间').click()
  await wheels.getByText('确认').click()
  await popup.getByText('开始时间大于结束时间').waitFor()
  await popup.getByText('2025-03-03 09:00:00').last().click()
  await wheels.getByText('4日', { exact: true }).click()
  await wheels.getByText('确认').click()
  await confirm()
  await done('转工单成功')
  await card.waitFor({ state: 'detached' })

  await filter('工单')
  await page().getByPlaceholder('请输入标题').fill(note)
  await page().getByPlaceholder('请输入标题').press('Enter')
  await card.getByText('2025-03-03 09:00:00 至 2025-03-04 09:00:00').waitFor()
  await card.getByRole('button', { name: '添加负责人' }).click()
  await tickPeople('陈一诺', '赵子轩')
  await person('陈一诺').getByRole('button', { name: '取消' }).click()
  await popup.getByRole('button', { name: '取消工单' }).click()
  await person('陈一诺').getByText('已取消').waitFor()
  await person('赵子轩').getByRole('button', { name: '移除负责人' }).click()
  await popup.getByRole('button', { name: '确认' }).click()
  await person('赵子轩').waitFor({ state: 'detached' })
  await card.getByRole('button', { name: '删除工单' }).click()
  await popup.getByRole('button', { name: '确认' }).click()
  await done('删除成功')
  await card.waitFor({ state: 'detached' })

  expect(['chenyn', 'zhaozx'].map(name => company.noticesOf(name, note))).toEqual([
    ['added', 'cancelled'],
    ['added'],
  ])
  expect(company.app.errors).toEqual([])
})

it('lets the initiator remove any of more people than a card shows at first', async () => {
  const { services } = company.app
  addStaff(services)
  const principal = idsOfStaff(services, 100).join()
  const order = orderForm.parse({ title: '消防培训', principal, hasLimit: 2, isRepetition: 1 })
  workOrdersOf(services).series.create(services.people.byUserName('linxm').userId, checkOrder(order))

  const { phone, find, card, popup, person } = await company.phoneOf('linxm')
  await find('我发起的', '消防培训')
  await card.getByRole('button', { name: '查看全部 100 位负责人' }).click()
  const remove = async (name: string) => {
    await person(name).getByRole('button', { name: '移除负责人' }).click()
    await popup.getByRole('button', { name: '确认' }).click()
  }
  // The user closes the first dialog, which waits for a lost response.
  const list = '**/queryWorkOrderDetailList?**'
  const reloading = phone.waitForRequest(list)
  await phone.route(list, () => {}, { times: 1 })
  await remove('新同事52')
  await reloading
  await popup.getByRole('button', { name: '取消' }).click()
  await remove('新同事51')
  await person('新同事51').waitFor({ state: 'detached' })
  await person('新同事50').waitFor()
})
