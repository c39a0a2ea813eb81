import { expect, it } from 'vitest'
import { clockOf, dayOf, shiftOf } from './fixtures'
import { workHours } from './hours'
import { clockPoints, getClockInIndex, getTowList, shiftDate } from './points'

const at = (time: string) => new Date(time).getTime()

it.each([
  ['before all of them the choice stays', '09:00-18:00', '2025-03-04T08:00', [], undefined],
  ['just before half the time', '09:00-18:00', '2025-03-04T13:29', [], 0],
  ['half the time is over', '09:00-18:00', '2025-03-04T13:30', [], 1],
  ['the first is clocked', '09:00-18:00', '2025-03-04T09:05', [clockOf(1, '')], 1],
  ['the last stays', '09:00-18:00', '2025-03-04T18:05', [clockOf(1, ''), clockOf(2, '')], 1],
  ['between two pairs', '08:00-12:00 13:00-17:00', '2025-03-04T12:40', [], 2],
  ['a night shift', '22:00-06:00', '2025-03-04T23:00', [], 0],
  ['a night shift in the morning', '22:00-06:00', '2025-03-05T05:50', [], 1],
  ['no end', '09:00-', '2025-03-04T20:00', [], 0],
] as const)('selects the point to clock: %s', (_, times, now, clocks, index) => {
  expect(getClockInIndex(clockPoints(shiftOf(times), '2025-03-04', clocks), at(now))).toBe(index)
})

const night = shiftOf('22:00-06:00')
const day = shiftOf('09:00-18:00')
it.each([
  ['a day shift ends with its day', day, day, '2025-03-05T00:01', '2025-03-05'],
  ['a night shift goes on', night, night, '2025-03-05T13:59', '2025-03-04'],
  ['until half the time to the next', night, night, '2025-03-05T14:00', '2025-03-05'],
  ['a day shift follows', night, day, '2025-03-05T07:30', '2025-03-05'],
  ['nothing follows', night, undefined, '2025-03-05T11:59', '2025-03-04'],
  ['nothing follows, after noon', night, undefined, '2025-03-05T12:00', '2025-03-05'],
  [
    'clocking out after midnight',
    shiftOf('14:00-23:00', { clockLastTime: 120 }),
    day,
    '2025-03-05T00:30',
    '2025-03-04',
  ],
  ['a shift until midnight', shiftOf('16:00-00:00'), day, '2025-03-05T00:10', '2025-03-04'],
  ['a new colleague', undefined, day, '2025-03-05T00:10', '2025-03-05'],
] as const)('knows whose day it is: %s', (_, yesterday, today, now, date) => {
  expect(shiftDate(at(now), yesterday, today)).toBe(date)
})

it('groups in the order in which keys occur', () => {
  const [one, two, three] = [1, 2, 1].map((pair, index) => ({ pair, index }))
  expect(getTowList([one, two, three], 'pair')).toEqual([[one, three], [two]])
})

const clock = (type: 1 | 2, time: string, due: string, commuteTimes = 1) =>
  clockOf(type, `2025-03-04 ${time}:00`, { punchingTimeRequirements: `2025-03-04 ${due}:00`, commuteTimes })
it.each([
  ['without the noon break', [clock(1, '08:55', '09:00'), clock(2, '18:10', '18:00')], 8.25],
  ['one clock', [clock(1, '08:55', '09:00')], 0],
  ['a morning', [clock(1, '08:00', '08:00'), clock(2, '11:30', '11:30')], 3.5],
  [
    'two pairs, one of them open',
    [clock(1, '08:00', '08:00'), clock(2, '11:30', '11:30'), clock(1, '13:00', '13:00', 2)],
    3.5,
  ],
])('counts the hours worked: %s', (_, clocks, hours) => {
  expect(workHours(dayOf({ clocks }))).toBe(hours)
})
