import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { formatDate } from '../src/app/dates'
import { startApp, top } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app.close())

const title = '机房巡检'
const idOf = (userName: string) => app.services.people.accounts.find({ where: { userName } })!.id

/** What the chat told someone about the work order: 2 transferred, 3 completed, 4 scored. */
const noticesOf = (userName: string) =>
  (
    app.services.db
      .prepare('select payload from chat_message where receiver = ? order by seq')
      .all(`CG-${idOf(userName)}`) as { payload: string }[]
  )
    .map(({ payload }) => JSON.parse(payload) as { description?: string; data: string })
    .filter(({ description }) => description === 'workOrder')
    .map(({ data }) => JSON.parse(data) as { title: string; sendType: number })
    .filter(notice => notice.title === title)
    .map(({ sendType }) => sendType)

/** Every day, as long as the day lasts. */
async function writeOrder(phone: Page, principals: string[]) {
  const day = formatDate(Date.now(), 'YYYY-MM-DD')
  const order = {
    title,
    type: 3,
    hasLimit: 1,
    startTime: `${day} 00:00:00`,
    endTime: `${day.slice(0, 4)}-12-31 23:59:59`,
    isRepetition: 2,
    timeType: 1,
    repetitionStartTime: '00:00',
    principal: principals.map(idOf).join(),
  }
  const code = await phone.evaluate(async order => {
    const headers = { Authorization: JSON.parse(localStorage.getItem('token')!) }
    const body = JSON.stringify(order)
    const answer = await fetch('/api/workOrder/insertByAddBo', { method: 'POST', headers, body })
    return ((await answer.json()) as { code: number }).code
  }, order)
  expect(code).toBe(1000)
}

/** Someone's list, with that work order alone. */
async function listOf(userName: string, role: string) {
  const phone = await app.phoneOf(userName)
  await phone.goto(`${app.url}/work_order_packages/list/newIndex`)
  const page = top(phone)
  await page.getByRole('tab', { name: role }).click()
  await page.getByPlaceholder('请输入标题').fill(title)
  await page.getByPlaceholder('请输入标题').press('Enter')
  const card = page.locator('article', { hasText: title })
  await card.waitFor()
  const person = (name: string) => card.locator('.person', { hasText: name }).last()
  const confirm = () => page.locator('.van-popup:visible').getByRole('button', { name: '确定' }).click()
  const status = (name: string) => page.getByRole('tab', { name }).click()
  return { phone, page, card, person, confirm, status }
}

it('leads a repeating work order from its initiator through reports and a transfer to the score', async () => {
  await writeOrder(await app.phoneOf('linxm'), ['chenyn', 'zhaozx'])

  const chen = await listOf('chenyn', '我负责的')
  async function report(percent: number) {
    await chen.person('陈一诺').getByRole('button', { name: '进度' }).click()
    const slider = chen.page.locator('.van-slider:visible')
    const { width, height } = (await slider.boundingBox())!
    await slider.click({ position: { x: (width - 1) * (percent / 100), y: height / 2 } })
    await chen.page.getByText(`${percent}%`, { exact: true }).last().waitFor()
    await chen.confirm()
    await chen.phone.getByText('更新成功').waitFor()
  }
  await report(50)
  await chen.status('进行中(1)')
  await chen.person('陈一诺').getByText('50%').waitFor()
  await report(100)
  await chen.status('已完成(1)')
  await chen.person('陈一诺').getByText('已完成').waitFor()

  const zhao = await listOf('zhaozx', '我负责的')
  await zhao.person('赵子轩').getByRole('button', { name: '转派' }).click()
  await zhao.page.getByText('单次转派').click()
  await zhao.page.locator('input[placeholder="搜索姓名"]:visible').fill('孙若溪')
  await zhao.page.getByRole('radio', { name: '孙若溪' }).click()
  await zhao.confirm()
  await zhao.card.waitFor({ state: 'detached' })

  const sun = await listOf('sunrx', '我负责的')
  await sun.page.getByRole('tab', { name: '未开始(1)' }).waitFor()

  const lin = await listOf('linxm', '我发起的')
  await lin.person('孙若溪').getByText('未开始').waitFor()
  await lin.person('陈一诺').getByRole('button', { name: '评分' }).click()
  for (const rate of await lin.page.locator('.van-rate:visible').all())
    await rate.getByRole('radio').nth(4).click()
  await lin.confirm()
  await lin.person('陈一诺').getByText('已复核').waitFor()

  await lin.card.getByText(title).click()
  await lin.phone.waitForURL('**/info/index**')
  await top(lin.phone).getByRole('tab', { name: '陈一诺' }).click()
  await expect.poll(() => top(lin.phone).locator('.van-rate').count()).toBe(3)

  expect([noticesOf('chenyn'), noticesOf('zhaozx'), noticesOf('sunrx')]).toEqual([[3, 4], [], [2]])
  expect(app.errors).toEqual([])
}, 60_000)
