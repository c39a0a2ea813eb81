import type { Route } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import type { WorkflowDetails } from '../src/api/records/approvals'
import { goBack, startApp, top } from './app'

/** A Wednesday. */
const now = new Date(2025, 2, 5, 10).getTime()
const app = await startApp({ now: () => now })
afterAll(app.close)

/** Opens a phone with helpers for forms. */
async function openForms(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.clock.install({ time: now })
  const page = () => top(phone)
  const popup = () => page().locator('.van-popup').filter({ visible: true })

  /** Picks a date, a time or both with the wheels of the open picker. */
  async function pickDateTime(dateTime: string) {
    const units = dateTime.length > 5 ? '年月日时分' : ''
    for (const [index, part] of dateTime.split(/[- :]/).entries()) {
      const name = units ? Number(part) + units[index] : `${part} ${'时分'[index]}`
      const wheel = popup().locator('.van-picker-column').nth(index)
      await wheel.getByRole('button', { name, exact: true }).dispatchEvent('click')
    }
    await popup().getByRole('button', { name: '确认' }).click()
    await popup().first().waitFor({ state: 'hidden' })
  }
  const field = (label: string) =>
    page()
      .locator('.van-field')
      .filter({ has: phone.locator('.van-field__label', { hasText: label }) })

  return {
    phone,
    page,
    field,
    pickDateTime,
    async pick(label: string, dateTime: string) {
      await field(label).getByRole('button').first().click()
      await pickDateTime(dateTime)
    },
    async start(template: string, title = template) {
      await phone.goto(`${app.url}/examine_packages/examine/create/select-template`)
      await page().getByText(template, { exact: true }).click()
      await page().getByPlaceholder('请输入标题').fill(title)
    },
    async submit() {
      await page().getByRole('button', { name: '提交' }).click()
      await phone.waitForURL('**/examine/index*')
    },
  }
}

async function latestOf(userName: string): Promise<WorkflowDetails> {
  const { services, url } = app
  const headers = { Authorization: services.sessions.start(services.people.byUserName(userName).userId) }
  const ask = async (path: string) =>
    (await (await fetch(`${url}/api/workflow/v1/${path}`, { headers })).json()).data
  const [{ workflowId }] = (await ask('list?operation=1&pageNum=1&pageSize=1')).list
  return ask(`getWorkflowByWorkflowId?workflowId=${workflowId}`)
}

it('calculates a leave from the shifts, and allows only one for each time', async () => {
  const { phone, page, pick, start, submit } = await openForms('chenyn')
  await start('年假申请')
  await pick('开始时间', '2025-03-07 09:00')
  await pick('结束时间', '2025-03-11 18:00')
  await page().getByText('根据排班自动算出').waitFor()
  await page().getByPlaceholder('请输入理由').fill('回家')
  // The response is lost. The second submission must not conflict with the first.
  await phone.route('**/addWorkflow', async route => {
    await route.fetch()
    await route.abort()
  })
  await page().getByRole('button', { name: '提交' }).click()
  await phone.getByText('网络错误，请重试！').waitFor()
  await phone.unroute('**/addWorkflow')
  await phone.reload()
  await pick('结束时间', '2025-03-10 18:00')
  await submit()
  expect((await latestOf('chenyn')).AdLeaveInfo).toMatchObject({
    duration: 900,
    details: [
      { leaveDate: '2025-03-07', duration: 450 },
      { leaveDate: '2025-03-10', duration: 450 },
    ],
  })

  await start('事假申请')
  await pick('开始时间', '2025-03-10 14:00')
  await pick('结束时间', '2025-03-10 15:00')
  await page().locator('.van-field__error-message', { hasText: '当前时间段已有请假信息' }).first().waitFor()
  await page().getByRole('button', { name: '提交' }).click()
  await page().getByText('请输入理由', { exact: true }).last().waitFor()
  expect(phone.url()).toContain('/create/index')
  expect(app.errors).toEqual([])
})

it('counts the hours of a night shift on the right day, and limits overtime', async () => {
  const { phone, page, field, pick, start } = await openForms('hejs')
  const total = () => field('总时长').locator('input')
  await start('事假申请')
  await page().getByPlaceholder('请输入理由').fill('回家')
  await pick('开始时间', '2025-03-05 02:00')
  // While the form waits for the shifts, it isn't sent yet. Nor is it sent while the user is asked whether to lose it.
  let answer = () => {}
  const hold = (route: Route) => (answer = () => void route.continue())
  await phone.route('**/getPersonalAttendanceRecord**', hold, { times: 1 })
  await pick('结束时间', '2025-03-05 06:00')
  await page().getByRole('button', { name: '提交' }).click()
  await goBack(phone)
  await phone.getByText('离开后，修改的内容不会保留').waitFor()
  answer()
  await page().getByRole('button', { name: '提交' }).waitFor()
  await phone.getByRole('button', { name: '继续编辑' }).click()
  await expect.poll(() => total().inputValue()).toBe('4')

  await start('加班申请')
  await pick('开始时间', '2025-03-05 04:00')
  await pick('结束时间', '2025-03-05 08:00')
  await expect.poll(() => total().inputValue()).toBe('2.0')
  await total().fill('20')
  await page().getByText('时长不能超过2小时').waitFor()
  await pick('结束时间', '2025-03-06 08:00')
  await expect.poll(() => page().locator('tbody tr').count()).toBe(2)
  expect(app.errors).toEqual([])
})

it('requests rejected overtime again from its notice', async () => {
  const head = await app.phoneOf('linxm')
  const { phone, page, field, pick, start, submit } = await openForms('chenyn')
  await start('加班申请', '版本上线')
  await pick('开始时间', '2025-03-04 17:00')
  await pick('结束时间', '2025-03-04 21:00')
  await expect.poll(() => field('总时长').locator('input').inputValue()).toBe('3.0')
  await page().getByPlaceholder('请输入理由').fill('上线\n停机')
  await submit()

  await app.openChat(head, 'chenyn')
  await top(head).getByText('版本上线').click()
  const reason = top(head).locator('.row', { hasText: '理由' })
  expect(await reason.innerText()).toContain('上线\n停机')
  await top(head).getByRole('button', { name: '驳回' }).click()
  await head.getByPlaceholder('请输入内容').fill('说明原因')
  await head.getByRole('button', { name: '确认' }).click()
  await head.getByText('编辑成功').waitFor()

  await app.openChat(phone, 'linxm')
  await page().getByText('已驳回，请重新发起').click()
  await page().getByRole('button', { name: '再次发起' }).click()
  await expect.poll(() => field('总时长').locator('input').inputValue()).toBe('3')
  await page().getByPlaceholder('请输入理由').fill('上线，需要夜间停机')
  await page().getByRole('button', { name: '提交' }).click()
  await page().getByText('请选择兑换方式').waitFor()
  await page().getByText('加班费').click()
  await submit()
  const { mod, AdOvertimeRecord } = await latestOf('chenyn')
  expect(mod).toMatchObject({ extendTitle: '版本上线', status: 1 })
  expect(AdOvertimeRecord).toMatchObject({
    duration: 180,
    exchangeMethod: 2,
    details: [{ stime: '2025-03-04 17:00:00', etime: '2025-03-04 21:00:00', duration: 180 }],
  })
  expect(app.errors).toEqual([])
})

it('requests a correction of a forgotten clock-out', async () => {
  const { page, pickDateTime, start, submit } = await openForms('chenyn')
  async function choose(date: string) {
    await page().getByText('选择日期').click()
    await pickDateTime(date)
  }
  await start('补卡申请', '忘记打卡')
  await choose('2025-03-04')
  await expect.poll(() => page().getByText('缺卡/未打卡').count()).toBe(2)
  await page().getByText('选择时间').click()
  await pickDateTime('18:05')
  await page().getByText('下班卡').click()
  await page().getByPlaceholder('请输入补卡原因').fill('手机没电')
  await submit()

  const head = await app.phoneOf('linxm')
  await app.openChat(head, 'chenyn')
  await top(head).getByText('忘记打卡').click()
  await top(head).getByRole('button', { name: '完成' }).click()
  await head.getByRole('button', { name: '确认' }).click()
  await head.getByText('编辑成功').waitFor()

  await start('补卡申请')
  await choose('2025-03-04')
  await page().getByText('2025-03-04 18:05:00').waitFor()
  expect(await page().getByText('缺卡/未打卡').count()).toBe(1)
  expect(app.errors).toEqual([])
})
