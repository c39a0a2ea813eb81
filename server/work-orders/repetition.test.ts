import { expect, it } from 'vitest'
import { nextOccurrenceTime, type Schedule } from './repetition'

const order: Schedule = {
  hasLimit: 1,
  startTime: '2025-01-01 00:00:00',
  endTime: '2026-12-31 00:00:00',
  isRepetition: 2,
  timeType: 1,
  repetitionStartTime: '08:00',
  repetitionEndTime: '18:00',
  skipDayOfWeek: [],
  repetitionStartWeekday: '',
  repetitionEndWeekday: '',
  repetitionStartDate: '',
  repetitionEndDate: '',
}
const weekly = (start: number, end: number) =>
  ({ timeType: 2, repetitionStartWeekday: start, repetitionEndWeekday: end }) as const
const monthly = (start: number, end: number) =>
  ({ timeType: 3, repetitionStartDate: start, repetitionEndDate: end }) as const

// 1 March 2025 is a Saturday.
it.each<[what: string, rule: Partial<Schedule>, from: string, period: string[]]>([
  ['every day', {}, '2025-03-01', ['2025-03-01 08:00:00', '2025-03-01 18:00:00']],
  [
    'without weekends',
    { skipDayOfWeek: [6, 7] },
    '2025-03-01',
    ['2025-03-03 08:00:00', '2025-03-03 18:00:00'],
  ],
  [
    'through the night',
    { repetitionEndTime: '06:00' },
    '2025-02-28',
    ['2025-02-28 08:00:00', '2025-03-01 06:00:00'],
  ],
  [
    'to the end of the day',
    { repetitionEndTime: '' },
    '2025-03-01',
    ['2025-03-01 08:00:00', '2025-03-01 23:59:59'],
  ],
  ['Monday to Friday', weekly(1, 5), '2025-03-04', ['2025-03-10 08:00:00', '2025-03-14 18:00:00']],
  ['over the end of the week', weekly(6, 1), '2025-03-01', ['2025-03-01 08:00:00', '2025-03-03 18:00:00']],
  ['the last days of a month', monthly(28, 32), '2025-03-01', ['2025-03-28 08:00:00', '2025-03-31 18:00:00']],
  ['the 30th of February', monthly(30, 32), '2025-02-02', ['2025-02-28 08:00:00', '2025-02-28 18:00:00']],
  ['the last day of a leap February', monthly(32, 32), '2028-02-01', []],
  [
    'a period yet to begin',
    { startTime: '2025-05-01 00:00:00' },
    '2025-03-01',
    ['2025-05-01 08:00:00', '2025-05-01 18:00:00'],
  ],
  [
    'a first day that is already over',
    { startTime: '2025-05-01 20:00:00' },
    '2025-05-01',
    ['2025-05-02 08:00:00', '2025-05-02 18:00:00'],
  ],
  [
    'a day whose time has passed',
    { repetitionEndTime: '09:00' },
    '2025-03-01',
    ['2025-03-02 08:00:00', '2025-03-02 09:00:00'],
  ],
  ['a period that ends before', { endTime: '2025-03-01 07:00:00' }, '2025-03-01', []],
  ['no day left', { skipDayOfWeek: [1, 2, 3, 4, 5, 6, 7] }, '2025-03-01', []],
  ['no time limit', { hasLimit: 2, startTime: '', endTime: '' }, '2027-03-01', ['', '']],
])('next occurrence: %s', (_, rule, from, period) => {
  const occasion = nextOccurrenceTime({ ...order, ...rule }, new Date(`${from}T10:00`))
  expect(occasion ? [occasion.startTime, occasion.endTime] : []).toEqual(period)
})
