import { afterAll, expect, it } from 'vitest'
import { openOnMonday } from './workOrders'

const company = await openOnMonday()
afterAll(company.app.close)

it('creates a repeating work order, and changes it for the following days', async () => {
  const { phone, page, save, tickPeople, write } = await company.phoneOf('linxm')
  await page().getByRole('button', { name: '新增' }).click()
  await phone.waitForURL('**/add/index')
  await save()
  await page().getByText('请选择负责人').waitFor()
  await page().getByText('请选择周期').waitFor()

  // The reload resets the list, which showed overdue work orders.
  await phone.reload()
  // A search text that the user types before the list has loaded stays.
  const searchField = page().getByPlaceholder('请输入标题')
  const statistics = '**/getWorkOrderStatisticsForStatus*'
  await phone.route(statistics, async route => {
    await expect.poll(() => searchField.inputValue()).toBe('机房')
    await route.continue()
  })
  await write('机房巡检', '陈一诺', '赵子轩')
  // The form has a field with the same hint.
  await page().getByRole('tab', { name: '我发起的' }).waitFor()
  await searchField.fill('机房')
  await page().getByText('机房巡检').waitFor()
  expect(await searchField.inputValue()).toBe('机房')
  await phone.unroute(statistics)
  await page().getByText('机房巡检').click()

  await page().getByRole('button', { name: '详情' }).click()
  await page().getByText('工单数量1：').waitFor()
  await page().getByText('周', { exact: true }).click()
  await phone.reload()
  await page().getByText('工单数量1：').waitFor()
  await save()
  const problem = page().getByText('请选择每周重复时间')
  const footer = (await page().locator('footer').boundingBox())!
  await expect.poll(async () => (await problem.boundingBox())?.y).toBeLessThan(footer.y)
  await page().getByText('日', { exact: true }).click()
  await page().getByRole('button', { name: '陈一诺,赵子轩' }).click()
  await tickPeople('赵子轩')
  await save()
  await phone.getByText('操作成功').waitFor()

  company.advanceClock(24 * 3600_000)
  const chen = await company.phoneOf('chenyn')
  await chen.find('我负责的', '机房巡检')
  await chen.tab('已逾期(1)').waitFor()
  await chen.tab('未开始(1)').click()
  await chen.card.getByText('2025-03-04 08:00:00 至 2025-03-04 18:00:00').waitFor()
  expect(await chen.card.getByText('赵子轩').count()).toBe(0)
  expect(company.app.errors).toEqual([])
})
