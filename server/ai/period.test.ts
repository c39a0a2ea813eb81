import { expect, it } from 'vitest'
import { formatDate } from '../../src/app/dates'
import { periodIn, periodOf } from './period'

// A Sunday, the last day of its week.
const now = new Date(2026, 2, 8, 15).getTime()

it.each([
  [1, '', '', '2026-03-08', undefined],
  [2, '', '', '2026-03-02', undefined],
  [3, '2026-01-01', '2026-01-02', '2026-03-01', undefined],
  [4, '2026-02-27', '2026-02-28', '2026-02-27', '2026-03-01'],
  [4, '', '2026-02-28', undefined, '2026-03-01'],
  [4, '2026-02-27', '', '2026-02-27', undefined],
] as const)('range %s from "%s" to "%s" begins on %s', (type, startTime, endTime, begins, ends) => {
  const [from, to] = periodOf({ type, startTime, endTime }, now)
  expect(from && formatDate(from)).toBe(begins ? `${begins} 00:00:00` : 0)
  if (ends) expect(formatDate(to)).toBe(`${ends} 00:00:00`)
  else expect(to).toBeGreaterThan(now)
})

it.each([
  ['明天有什么会议？', '2026-12-31', '2027-01-01'],
  ['后天的拜访', '2027-01-01', '2027-01-02'],
  ['下周三去哪里', '2027-01-06', '2027-01-07'],
  ['周日的会', '2027-01-03', '2027-01-04'],
  ['下下周一的拜访', '2027-01-11', '2027-01-12'],
  ['周末谁值班', '2027-01-02', '2027-01-04'],
  ['上周的订单', '2026-12-21', '2026-12-28'],
  ['下个月的目标', '2027-01-01', '2027-02-01'],
  ['1月有哪些会议', '2027-01-01', '2027-02-01'],
  ['十一月签的合同', '2026-11-01', '2026-12-01'],
  ['1月5日的会议', '2027-01-05', '2027-01-06'],
  ['去年12月3号', '2025-12-03', '2025-12-04'],
  ['明年的项目', '2027-01-01', '2028-01-01'],
])('asked for "%s" on 30 December, it goes by %s until %s', (question, from, before) => {
  const { period } = periodIn(question, new Date(2026, 11, 30, 15).getTime())
  expect([period!.from, period!.before].map(time => formatDate(time))).toEqual([
    `${from} 00:00:00`,
    `${before} 00:00:00`,
  ])
})

it.each(['周会是什么时候', '每周一的例会', '三个月的试用期', '2026年度预算', '年会在哪里'])(
  'hears no date in "%s"',
  question => expect(periodIn(question, now)).toEqual({ rest: question }),
)
