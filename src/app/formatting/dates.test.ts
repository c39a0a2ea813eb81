import { afterEach, describe, expect, it, vi } from 'vitest'
import {
  dateOf,
  setCompanyTimeZone,
  formatCommentTime,
  formatDate,
  dateOrDashes,
  dayLabel,
  weekdayOf,
  isBeforeDay,
  isToday,
  toPhoneClock,
  timeToDate,
  dateFormats,
  durationText,
} from './dates'
import { addDays } from './dateMath'

afterEach(() => setCompanyTimeZone())

describe('a phone in another time zone than the company', () => {
  it.each([
    ['2026-01-15 07:30:00', '2026-01-15T12:30:00Z'],
    ['2026-07-15 08:30:00', '2026-07-15T12:30:00Z'],
    ['2026-12-31 23:00:00', '2027-01-01T04:00:00Z'],
    ['2026-03-08 03:00:00', '2026-03-08T07:00:00Z'],
  ])("parses and formats %s in the company's time zone", (text, moment) => {
    setCompanyTimeZone('America/New_York')
    expect(formatDate(Date.parse(moment))).toBe(text)
    expect(timeToDate(text)?.toISOString()).toBe(new Date(moment).toISOString())
  })

  it('counts days in the time zone of the company', () => {
    setCompanyTimeZone('Asia/Shanghai')
    const now = Date.parse('2026-03-01T17:00:00Z')
    expect(isToday('2026-03-02 23:59', now)).toBe(true)
    expect(isBeforeDay('2026-02-28', 2, now)).toBe(true)
    expect(weekdayOf(now).label).toBe('星期一')
    expect(addDays('2026-02-28', 1)).toBe('2026-03-01')
    expect(dateOf(2026, 3, 0).toISOString()).toBe('2026-02-27T16:00:00.000Z')
  })

  it("accepts times that the phone's own time zone skips", () => {
    vi.stubEnv('TZ', 'America/New_York')
    expect(new Date('2026/03/08 02:30').getHours()).toBe(3)
    setCompanyTimeZone('Asia/Shanghai')
    for (const text of ['2026-03-08 02:30:00', '2026-03-09 00:00:00'])
      expect(formatDate(timeToDate(text))).toBe(text)
    expect(formatDate(timeToDate('2026-03-08 24:00'))).toBe('2026-03-09 00:00:00')
    vi.unstubAllEnvs()
  })

  it("shows chat times in the phone's time zone", () => {
    const sent = Date.parse('2026-07-15T12:30:00Z')
    const onThisMachine = formatDate(sent)
    setCompanyTimeZone('Pacific/Auckland')
    expect(formatDate(toPhoneClock(sent))).toBe(onThisMachine)
  })
})

const moment = new Date(2024, 2, 5, 8, 7, 9, 45)

it('returns a date in several formats', () => {
  expect(dateFormats(moment)).toMatchObject({
    timeStamp: moment.getTime(),
    MN: 2,
    q: '01',
    S: '45',
    yyMMddHHmmss: '2024-03-05 08:07:09',
    zhYMd: '24年3月5日',
    zhdHHmm: '5日 08:07',
    zhyyMMddHHmmss: '2024年03月05日 08:07:09',
  })
  expect(dateFormats('2024-11-30', '/')).toMatchObject({
    yyMMdd: '2024/11/30',
    MMdd: '11-30',
    q: '04',
    h: 0,
  })
  expect(dateFormats(moment, '').yyMM).toBe('2024-03')
})

it.each([
  [formatDate(moment, 'YYYY-MM-DD hh:mm'), '2024-03-05 08:07'],
  [formatDate('2024-03-05 15:00', 'hh:mm:ss'), '15:00:00'],
  [formatDate(''), ''],
  [dateOrDashes(0), '--'],
  [dateOrDashes(''), '--'],
  [dateOrDashes('no date'), '--'],
  [dateOrDashes('2024-3-5'), '2024-03-05'],
  [dateOrDashes('2024-03'), '2024-03-01'],
  [dateOrDashes('2024-02-29 24:00:00', true), '2024-03-01 00:00:00'],
  [String(dateFormats('2024-03-05 08:07:09.045').timeStamp), String(moment.getTime())],
  [dateOrDashes(moment, true), '2024-03-05 08:07:09'],
  [durationText(90061000), '1天1时1分1秒'],
  [durationText(-5), '0天0时0分0秒'],
  [weekdayOf('2024-03-10').label + weekdayOf('2024-03-10').value, '星期日7'],
  [formatCommentTime('2024-03-05 00:01', moment), '今天 00:01'],
  [formatCommentTime('2024-03-04 23:59', moment), '昨天 23:59'],
  [formatCommentTime('2024-03-06 09:00', moment), '2024-03-06 09:00'],
  [String(isBeforeDay('2024-03-03', 2, moment)), 'true'],
  [dayLabel('2024-01-02', moment), '1月2日'],
  [dayLabel('2023-12-31', moment), '2023/12/31'],
])('formats %s', (text, expected) => expect(text).toBe(expected))
