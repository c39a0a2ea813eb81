import type { Locator, Page, Route } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { addApprovalSamples, type ApprovalSample } from '../server/approvals/seed'
import { startApp, waitForTitle, top } from './app'

/** A Tuesday. Nobody has clocked in this month yet. */
let now = new Date('2025-04-01T08:50').getTime()
const app = await startApp({ now: () => now })
afterAll(app.close)

const office = { latitude: 31.2373, longitude: 121.4971 }
const customer = { latitude: 31.1, longitude: 121.38 }
const pixel = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

async function openPhone(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.context().grantPermissions(['geolocation', 'camera'])
  await phone.clock.install({ time: now })
  return phone
}

async function openAt(phone: Page, time: string, path: string, position = office) {
  now = new Date(time).getTime()
  await phone.clock.setSystemTime(now)
  await phone.context().setGeolocation(position)
  await phone.goto(`${app.url}/subPackages/new-clockIn/${path}`)
}

/** Clocks in or out, and confirms it. */
async function clockIn(phone: Page, time: string, button: RegExp, question?: string, position = office) {
  await openAt(phone, time, 'index', position)
  if (question) await top(phone).getByText('超出最近打卡范围').waitFor()
  else await top(phone).getByText('已进入考勤范围').waitFor()
  await top(phone).getByRole('button', { name: button }).click()
  if (question) await phone.getByText(question).waitFor()
  const photo = question && phone.waitForEvent('filechooser')
  await phone.getByRole('button', { name: '确定' }).click()
  if (photo) await (await photo).setFiles({ name: 'photo.png', mimeType: 'image/png', buffer: pixel })
  await phone.getByText('打卡成功').waitFor()
}

const [clockInButton, clockOutButton] = [/上班打卡 \d\d:\d\d:\d\d/, /下班打卡 \d\d:\d\d:\d\d/]
const day = (phone: Page, name: string) => top(phone).getByRole('button', { name, exact: true })
const spacedText = async (place: Locator) => (await place.innerText()).replaceAll(/\s+/g, ' ')
/** Text of a day on the statistics page. */
const row = (phone: Page, date: string) =>
  spacedText(top(phone).getByRole('listitem').filter({ hasText: date }))
async function totalsOf(phone: Page) {
  await top(phone).getByRole('tab', { name: '考勤统计' }).click()
  return spacedText(top(phone).locator('dl'))
}

it('shows the same working week on all pages', async () => {
  const chen = await openPhone('chenyn')
  await clockIn(chen, '2025-04-01T08:50', clockInButton)
  await clockIn(chen, '2025-04-01T18:05', clockOutButton)
  await clockIn(chen, '2025-04-02T09:12', clockInButton)
  await top(chen).getByText('迟到12分钟').waitFor()
  await clockIn(chen, '2025-04-02T18:05', clockOutButton)
  // The address gets lost, so the coordinates are stored.
  await chen.route('**/places/address?*', route => route.abort(), { times: 1 })
  await clockIn(chen, '2025-04-03T08:55', clockInButton, '不在打卡范围内是否确认打卡？', customer)
  await top(chen).getByText('查看图片').waitFor()
  await top(chen).getByText('31.09809,121.38463').waitFor()
  await clockIn(chen, '2025-04-03T18:05', clockOutButton)
  // The response is lost, and the app retries at 09:05.
  const loseResponse = async (route: Route) => {
    await route.fetch()
    await chen.clock.setSystemTime((now += 600_000))
    await route.abort()
  }
  await chen.route('**/addCheckinRecord', loseResponse, { times: 1 })
  await clockIn(chen, '2025-04-04T08:55', clockInButton)

  await openAt(chen, '2025-04-05T10:00', 'calendar/index?month=2025-04&day=04')
  for (const name of ['1日 正常', '2日 迟到', '3日 异常', '4日 缺卡', '5日 休息'])
    await day(chen, name).waitFor()
  await top(chen).getByRole('button', { name: '补卡' }).click()
  await top(chen).getByPlaceholder('请输入标题').fill('忘记打卡')
  await top(chen).getByPlaceholder('请输入补卡原因').fill('手机没电')
  await top(chen).getByRole('button', { name: '提交' }).click()
  await chen.waitForURL('**/examine/index*')

  const lin = await app.phoneOf('linxm')
  await app.openChat(lin, 'chenyn')
  await top(lin).getByText('忘记打卡').click()
  await top(lin).getByRole('button', { name: '完成' }).click()
  await lin.getByRole('button', { name: '确认' }).click()
  await lin.getByText('编辑成功').waitFor()

  await openAt(chen, '2025-04-05T11:00', 'calendar/index?month=2025-04&day=04')
  await day(chen, '4日 正常').waitFor()
  await top(chen).getByText('补卡详情').waitFor()
  await openAt(chen, '2025-04-05T11:00', 'statistics/index')
  await expect.poll(() => row(chen, '04-02')).toContain('09:12 迟到 18:05 正常')
  expect(await row(chen, '04-03')).toContain('08:55 超出打卡范围 18:05 正常')
  expect(await row(chen, '04-04')).toContain('08:55 正常 18:00 补卡 补卡详情')
  const totals = await totalsOf(chen)
  for (const total of [
    '出勤天数 4天',
    '旷工天数 0天',
    '补卡 1次',
    '缺卡 0次',
    '迟到 1次',
    '早退 0次',
    '外勤 1次',
  ])
    expect(totals).toContain(total)
  expect(app.errors).toEqual([])
})

it('counts a clock-out on the next morning for the night shift', async () => {
  const he = await openPhone('hejs')
  await clockIn(he, '2025-04-08T21:50', clockInButton)
  await openAt(he, '2025-04-09T00:05', 'index')
  await top(he).getByText('2025年04月08日').waitFor()
  await clockIn(he, '2025-04-09T06:01', clockOutButton)
  // The page is updated after the toast.
  await expect
    .poll(() =>
      top(he)
        .getByText(/迟到|早退|缺卡/)
        .count(),
    )
    .toBe(0)
  // An open page switches to the next shift by itself.
  await he.clock.setSystemTime((now = new Date('2025-04-09T15:00').getTime()))
  await top(he).getByRole('button', { name: clockInButton }).waitFor()
  await openAt(he, '2025-04-09T15:00', 'index')
  await top(he).getByRole('button', { name: clockInButton }).waitFor()
  await openAt(he, '2025-04-09T15:00', 'calendar/index?month=2025-04&day=08')
  await waitForTitle(he, '考勤日历')
  await day(he, '8日 正常').waitFor()
  await top(he).getByText('22:00 - 次日06:00').waitFor()
  await top(he).getByText('2025-04-09 06:01:').waitFor()

  // The next day, an open page doesn't offer the former day's buttons while it loads.
  await openAt(he, '2025-04-09T15:00', 'index')
  await top(he).getByRole('button', { name: clockInButton }).waitFor()
  await he.route('**/personalAttendanceStatistics?*', () => {})
  await he.clock.setSystemTime((now = new Date('2025-04-10T15:00').getTime()))
  await top(he).getByText('加载中').waitFor()
  expect(app.errors).toEqual([])
})

it('shows a night shift, overtime past midnight and half a day off at the end of a month the same on all pages', async () => {
  now = new Date('2025-04-30T08:00').getTime()
  const passed = { daysAgo: 0, reason: '版本上线', decisions: [100, 100] }
  const samples: ApprovalSample[] = [
    { ...passed, from: 'huangyt', template: '加班申请', title: '上线', span: [0, '18:00', 0, '23:59'] },
    { ...passed, from: 'huangyt', template: '加班申请', title: '上线', span: [1, '00:00', 1, '00:30'] },
    { ...passed, from: 'hejs', template: '加班申请', title: '交接', span: [1, '06:00', 1, '08:00'] },
    { ...passed, from: 'zhaozx', template: '年假申请', title: '看牙', span: [0, '09:00', 0, '12:00'] },
  ]
  addApprovalSamples(app.services, app.services.people.byUserName('hejs').companyId, samples)
  const [huang, he, zhao] = [await openPhone('huangyt'), await openPhone('hejs'), await openPhone('zhaozx')]

  await clockIn(huang, '2025-04-30T08:55', clockInButton)
  await clockIn(zhao, '2025-04-30T13:25', clockInButton)
  await clockIn(zhao, '2025-04-30T18:05', clockOutButton)
  await expect.poll(() => top(zhao).getByText('请假').count()).toBe(1)
  expect(
    await top(zhao)
      .getByText(/迟到|缺卡/)
      .count(),
  ).toBe(0)
  await openAt(huang, '2025-04-30T20:00', 'index')
  await top(huang).getByRole('button', { name: clockOutButton }).waitFor()
  expect(
    await top(huang)
      .getByText(/缺卡|补卡/)
      .count(),
  ).toBe(0)
  await clockIn(he, '2025-04-30T21:50', clockInButton)
  await clockIn(huang, '2025-05-01T00:40', clockOutButton)
  await clockIn(he, '2025-05-01T08:05', clockOutButton)
  await clockIn(huang, '2025-05-01T08:55', clockInButton)

  const shown = [
    {
      phone: huang,
      day: '08:55 正常 00:40 正常',
      hours: '14.3',
      overtime: '6.0小时',
      left: '调休假余额约：6.5',
    },
    { phone: he, day: '21:50 正常 08:05 正常', hours: '10.3', overtime: '0小时', left: '调休假余额约：2.0' },
    {
      phone: zhao,
      day: '13:25 请假 请假详情 18:05 正常',
      hours: '4.6',
      overtime: '0小时',
      left: '年假余额约：72.0',
    },
  ]
  for (const { phone, day: clocks, hours, overtime, left } of shown) {
    await openAt(phone, '2025-05-01T09:10', 'calendar/index?month=2025-04&day=30')
    await day(phone, '30日 正常').waitFor()
    await top(phone).getByText(`打卡2次，工时${hours}小时`).waitFor()
    await openAt(phone, '2025-05-01T09:10', 'statistics/index')
    await top(phone).getByRole('button', { name: '2025-05' }).click()
    await phone
      .locator('.van-picker-column')
      .last()
      .getByRole('button', { name: '4月' })
      .dispatchEvent('click')
    await phone.getByRole('button', { name: '确认' }).click()
    await expect.poll(() => row(phone, '04-30')).toContain(clocks)
    const totals = await totalsOf(phone)
    for (const total of ['缺卡 0次', '迟到 0次', '早退 0次', `实际加班时长 ${overtime}`])
      expect(totals).toContain(total)
    await phone.goto(`${app.url}/examine_packages/examine/create/select-template`)
    await top(phone)
      .getByText(`${left.slice(0, left.indexOf('余额'))}申请`, { exact: true })
      .click()
    await top(phone).getByText(left).waitFor()
  }
  expect(app.errors).toEqual([])
})

it('handles two nights off, requested in reverse order, paid overtime before a shift, and lateness after a leave', async () => {
  now = new Date('2025-05-06T10:00').getTime()
  const passed = { daysAgo: 0, reason: '家里有事', decisions: [100, 100] }
  const samples: ApprovalSample[] = [
    {
      ...passed,
      from: 'hejs',
      template: '加班申请',
      title: '盘点',
      span: [0, '18:00', 0, '22:00'],
      exchangeMethod: 2,
    },
    { ...passed, from: 'zhaozx', template: '事假申请', title: '搬家', span: [0, '14:00', 1, '09:00'] },
  ]
  addApprovalSamples(app.services, app.services.people.byUserName('hejs').companyId, samples)
  const [he, zhao] = [await openPhone('hejs'), await openPhone('zhaozx')]

  for (const date of ['8日', '7日']) {
    await he.goto(`${app.url}/examine_packages/examine/create/select-template`)
    await top(he).getByText('事假申请', { exact: true }).click()
    await top(he).getByPlaceholder('请输入标题').fill('休息')
    const wheels = top(he).locator('.van-popup').filter({ visible: true })
    const confirm = async () => {
      await wheels.getByRole('button', { name: '确认' }).click()
      await wheels.waitFor({ state: 'hidden' })
    }
    // The picker opens at the start of a shift, then at its end.
    await top(he).getByText('请选择', { exact: true }).first().click()
    await wheels.getByRole('button', { name: date, exact: true }).dispatchEvent('click')
    await confirm()
    await top(he).getByText('请选择', { exact: true }).first().click()
    await confirm()
    await expect.poll(() => top(he).getByPlaceholder('请输入总时长').inputValue()).toBe('8')
    await top(he).getByPlaceholder('请输入理由').fill('连续夜班')
    await top(he).getByRole('button', { name: '提交' }).click()
    await he.waitForURL('**/examine/index*')
  }

  await clockIn(he, '2025-05-06T17:55', clockInButton)
  // The shift goes on after midnight, so an open page keeps its button while the new day loads.
  await he.route('**/personalAttendanceStatistics?*', () => {})
  await he.clock.setSystemTime((now = new Date('2025-05-07T00:01').getTime()))
  await top(he).getByRole('button', { name: '下班打卡 00:01' }).waitFor()
  await he.unroute('**/personalAttendanceStatistics?*')
  await clockIn(he, '2025-05-07T06:05', clockOutButton)
  await openAt(he, '2025-05-07T10:00', 'statistics/index')
  await expect.poll(() => row(he, '05-06')).toContain('17:55 正常 06:05 正常')
  expect(await totalsOf(he)).toContain('实际加班转工资时长 4.0小时')

  await clockIn(zhao, '2025-05-07T11:00', clockInButton)
  await top(zhao).getByText('迟到120分钟').waitFor()
  expect(app.errors).toEqual([])
})
