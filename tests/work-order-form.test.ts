import { afterAll, beforeAll, expect, it } from 'vitest'
import { startApp, top } from './app'

/** Monday, at nine. */
let now = new Date(2025, 2, 3, 9).getTime()
let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp({ now: () => now })
})
afterAll(() => app.close())

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.clock.setFixedTime(now)
  await phone.goto(`${app.url}/work_order_packages/list/newIndex`)
  const page = () => top(phone)
  const save = () => page().locator('footer [type="submit"]').click()
  /** Ticks people, or takes the tick away. */
  async function tickPeople(...names: string[]) {
    const popup = page().getByRole('dialog').filter({ visible: true })
    for (const name of names) {
      await popup.getByPlaceholder('搜索姓名').fill(name)
      await popup.getByText(name, { exact: true }).click()
    }
    await popup.getByRole('button', { name: '确定' }).click()
  }
  return { phone, page, save, tickPeople }
}

it('writes a repeating work order and changes it for the days to come', async () => {
  const { phone, page, save, tickPeople } = await phoneOf('linxm')
  await page().getByRole('button', { name: '新增' }).click()
  await phone.waitForURL('**/add/index')
  await save()
  await page().getByText('请选择负责人').waitFor()
  await page().getByText('请选择周期').waitFor()

  await page().getByRole('button', { name: '请选择' }).first().click()
  await tickPeople('陈一诺', '赵子轩')
  await page().getByPlaceholder('请输入标题').fill('机房巡检')
  await page().getByText('重复', { exact: true }).click()
  await page().getByLabel('周', { exact: true }).fill('2')
  await save()
  await phone.waitForURL('**/list/newIndex')
  await page().getByRole('tab', { name: '未开始' }).click()
  await page().getByText('机房巡检').click()

  await page().getByRole('button', { name: '详情' }).click()
  await page().getByText('工单数量1：').waitFor()
  await page().getByRole('button', { name: '陈一诺,赵子轩' }).click()
  await tickPeople('赵子轩')
  await save()
  await phone.getByText('操作成功').waitFor()

  now += 24 * 3600_000
  const chen = await phoneOf('chenyn')
  await chen.page().getByRole('tab', { name: '我负责的' }).click()
  await chen.page().getByPlaceholder('请输入标题').fill('机房巡检')
  await chen.page().getByPlaceholder('请输入标题').press('Enter')
  const card = chen.page().locator('article', { hasText: '机房巡检' })
  await chen.page().getByRole('tab', { name: '已逾期(1)' }).waitFor()
  await chen.page().getByRole('tab', { name: '未开始(1)' }).click()
  await card.getByText('2025-03-04 08:00:00 至 2025-03-04 18:00:00').waitFor()
  expect(await card.getByText('赵子轩').count()).toBe(0)
  expect(app.errors).toEqual([])
}, 60_000)
