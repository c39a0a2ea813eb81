import { expect, it } from 'vitest'
import { formatDate } from '../../src/app/formatting/dates'
import { parsePeriod, summaryPeriod } from './period'

// A Sunday, the last day of its week.
const now = new Date(2026, 2, 8, 15).getTime()

it.each([
  [1, '', '', '2026-03-08', undefined],
  [2, '', '', '2026-03-02', undefined],
  [3, '2026-01-01', '2026-01-02', '2026-03-01', undefined],
  [4, '2026-02-27', '2026-02-28', '2026-02-27', '2026-03-01'],
  [4, '', '2026-02-28', undefined, '2026-03-01'],
  [4, '2026-02-27', '', '2026-02-27', undefined],
] as const)(
  'a summary of type %s from "%s" to "%s" begins on %s',
  (type, startTime, endTime, begins, ends) => {
    const [from, to] = summaryPeriod({ type, startTime, endTime }, now)
    expect(from && formatDate(from)).toBe(begins ? `${begins} 00:00:00` : 0)
    if (ends) expect(formatDate(to)).toBe(`${ends} 00:00:00`)
    else expect(to).toBeGreaterThan(now)
  },
)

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
  ['上周日报交了吗', '2026-12-21', '2026-12-28'],
  ['25号有什么会？', '2026-12-25', '2026-12-26'],
  ['3号的会议', '2027-01-03', '2027-01-04'],
  ['上个月25号', '2026-11-25', '2026-11-26'],
  ['25号到28号的拜访', '2026-12-25', '2026-12-29'],
  ['1月3-5日的会议', '2027-01-03', '2027-01-06'],
  ['12月28号到1月2号', '2026-12-28', '2027-01-03'],
  ['上周一到周三的日报', '2026-12-21', '2026-12-24'],
  ['上周五到今天', '2026-12-25', '2026-12-31'],
])('"%s" on 30 December means %s until %s', (question, from, before) => {
  const { period } = parsePeriod(question, new Date(2026, 11, 30, 15).getTime())
  expect([period!.from, period!.before].map(time => formatDate(time))).toEqual([
    `${from} 00:00:00`,
    `${before} 00:00:00`,
  ])
})

it.each([
  ['2026-04-15', '31号', '2026-03-31'],
  ['2026-04-28', '31号', '2026-05-31'],
  ['2026-03-05', '28号', '2026-02-28'],
  ['2026-03-10', '25号', '2026-03-25'],
  ['2026-03-20', '3号', '2026-03-03'],
  ['2026-01-02', '30号', '2025-12-30'],
])('on %s, "%s" means %s', (today, day, date) =>
  expect(formatDate(parsePeriod(`${day}有什么会`, new Date(`${today}T09:00`).getTime()).period!.from)).toBe(
    `${date} 00:00:00`,
  ),
)

it.each([
  '周会是什么时候',
  '每周一的例会',
  '三个月的试用期',
  '2026年度预算',
  '年会在哪里',
  '13号楼',
  '12号线',
  '2号会议室',
  '3日内答复',
  '3-5日内',
  '第3号文件',
])('finds no date in "%s"', question => expect(parsePeriod(question, now)).toEqual({ rest: question }))
