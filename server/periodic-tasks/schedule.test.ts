import { expect, it } from 'vitest'
import { formatDate } from '../../src/app/formatting/dates'
import { toTimestamp } from '../../src/app/formatting/dateMath'
import { nextReminderAt, type Schedule } from './schedule'

const types = { 年: 1, 季: 2, 月: 3, 周: 4, 日: 5 } as const

it.each([
  ['周', [3], '', '2025-03-05 08:59:59', '2025-03-05 09:00'],
  ['周', [3], '', '2025-03-05 09:00:00', '2025-03-12 09:00'],
  ['周', [7, 1], '', '2025-03-05 12:00:00', '2025-03-09 09:00'],
  ['周', [31, 0], '', '2025-03-05 12:00:00', ''],
  ['月', [5, 20], '', '2025-03-05 12:00:00', '2025-03-20 09:00'],
  ['月', [30, 31], '', '2025-01-31 12:00:00', '2025-02-28 09:00'],
  ['月', [30, 31], '', '2025-02-28 09:00:00', '2025-03-30 09:00'],
  ['月', [30, 31], '', '2025-03-31 09:00:00', '2025-04-30 09:00'],
  ['月', [32], '', '2025-03-05 12:00:00', ''],
  ['季', [31], '每个季度 - 第三个月', '2025-03-31 12:00:00', '2025-06-30 09:00'],
  ['季', [1], '每个季度 - 第一个月', '2025-11-05 12:00:00', '2026-01-01 09:00'],
  ['季', [1], '一月', '2025-11-05 12:00:00', ''],
  ['年', [29], '二月', '2027-02-28 12:00:00', '2028-02-29 09:00'],
  ['年', [29], '二月', '2028-02-29 12:00:00', '2029-02-28 09:00'],
  ['年', [24], '十二月', '2026-12-24 03:00:00', '2026-12-24 09:00'],
  ['年', [1], '', '2025-03-05 12:00:00', ''],
  ['年', [], '一月', '2025-03-05 12:00:00', ''],
  ['日', [], '', '2025-03-05 12:00:00', '2025-03-04 10:30'],
] as const)('%s %j %s: the next reminder after %s is at %s', (type, list, month, now, next) => {
  const schedule: Schedule = {
    timeType: types[type],
    timeObj: { list: [...list], time: '09:00', month },
    cronExpression: '2025-03-04 10:30:00',
  }
  expect(formatDate(nextReminderAt(schedule, toTimestamp(now)), 'YYYY-MM-DD HH:mm')).toBe(next)
  if (type !== '日') {
    const untimed = { ...schedule, timeObj: { ...schedule.timeObj, time: '' } }
    expect(nextReminderAt(untimed, toTimestamp(now))).toBeUndefined()
  }
})
