import type { Page, Route } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { startApp, title, top } from './app'

/** A Tuesday: nobody has clocked in this month yet. */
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

/** Clocks what the page has selected, in two taps. */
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

const [on, off] = [/上班打卡 \d\d:\d\d:\d\d/, /下班打卡 \d\d:\d\d:\d\d/]
const day = (phone: Page, name: string) => top(phone).getByRole('button', { name, exact: true })

it('takes someone through a week, and shows it the same everywhere', async () => {
  const chen = await openPhone('chenyn')
  await clockIn(chen, '2025-04-01T08:50', on)
  await clockIn(chen, '2025-04-01T18:05', off)
  await clockIn(chen, '2025-04-02T09:12', on)
  await top(chen).getByText('迟到12分钟').waitFor()
  await clockIn(chen, '2025-04-02T18:05', off)
  await clockIn(chen, '2025-04-03T08:55', on, '不在打卡范围内是否确认打卡？', customer)
  await top(chen).getByText('查看图片').waitFor()
  await clockIn(chen, '2025-04-03T18:05', off)
  // The answer gets lost, and the app asks again at five past nine.
  const lose = async (route: Route) => {
    await route.fetch()
    await chen.clock.setSystemTime((now += 600_000))
    await route.abort()
  }
  await chen.route('**/addCheckinRecord', lose, { times: 1 })
  await clockIn(chen, '2025-04-04T08:55', on)

  await openAt(chen, '2025-04-05T10:00', 'calendar/index?month=2025-04&day=04')
  for (const name of ['1日 正常', '2日 迟到', '3日 异常', '4日 缺卡', '5日 休息'])
    await day(chen, name).waitFor()
  await top(chen).getByRole('button', { name: '补卡' }).click()
  await top(chen).getByPlaceholder('请输入标题').fill('忘记打卡')
  await top(chen).getByPlaceholder('请输入补卡原因').fill('手机没电')
  await top(chen).getByRole('button', { name: '提交' }).click()
  await chen.waitForURL('**/examine/index')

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
  const row = (date: string) => top(chen).getByRole('listitem').filter({ hasText: date })
  await expect.poll(() => row('04-02').innerText()).toMatch(/09:12\s+迟到\s+18:05\s+正常/)
  expect(await row('04-03').innerText()).toMatch(/08:55\s+超出打卡范围\s+18:05\s+正常/)
  expect(await row('04-04').innerText()).toMatch(/08:55\s+正常\s+18:00\s+补卡\s+补卡详情/)
  await top(chen).getByRole('tab', { name: '考勤统计' }).click()
  const totals = (await top(chen).locator('dl').innerText()).replaceAll(/\s+/g, ' ')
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

it('ends a night shift on the day after', async () => {
  const he = await openPhone('hejs')
  await clockIn(he, '2025-04-08T21:50', on)
  await clockIn(he, '2025-04-09T06:01', off)
  // The points follow the notice of the clock.
  await expect
    .poll(() =>
      top(he)
        .getByText(/迟到|早退|缺卡/)
        .count(),
    )
    .toBe(0)
  // A page that stays open goes on to the next shift.
  await he.clock.setSystemTime((now = new Date('2025-04-09T15:00').getTime()))
  await top(he).getByRole('button', { name: on }).waitFor()
  await openAt(he, '2025-04-09T15:00', 'index')
  await top(he).getByRole('button', { name: on }).waitFor()
  await openAt(he, '2025-04-09T15:00', 'calendar/index?month=2025-04&day=08')
  await title(he, '考勤日历')
  await day(he, '8日 正常').waitFor()
  await top(he).getByText('22:00 - 次日06:00').waitFor()
  await top(he).getByText('2025-04-09 06:01:').waitFor()
  expect(app.errors).toEqual([])
})
