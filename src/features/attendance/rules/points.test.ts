import { expect, it } from 'vitest'
import { clockOf, dayOf, shiftOf } from './fixtures'
import { workedHours } from './hours'
import { dayPoints, nextClockIndex, groupBy, overtimeBegin, overtimeEnd, currentShiftDate } from './points'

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
  ['coming in the afternoon of a day off', '09:00-18:00', '2025-03-08T15:00', [], 0],
  ['going on a day off', '09:00-12:00 13:00-18:00', '2025-03-08T19:00', [clockOf(1, '')], 1],
] as const)('selects the next point: %s', (_, times, now, clocks, index) => {
  const day = dayOf({ shiftVo: shiftOf(times), clocks: [...clocks] })
  expect(nextClockIndex(dayPoints(day), at(now), now.startsWith('2025-03-08') ? 2 : 1)).toBe(index)
})

it.each([
  ['12:00', '13:40', 0],
  ['12:00', '15:00', 1],
  ['18:00', '19:00', 0],
])('selects the next point after leave until %s: at %s', (end, time, index) => {
  const day = dayOf({ leave: [['2025-03-04 09:00:00', `2025-03-04 ${end}:00`]] })
  expect(nextClockIndex(dayPoints(day), at(`2025-03-04T${time}`), 1)).toBe(index)
})

const night = shiftOf('22:00-06:00')
const day = shiftOf('09:00-18:00')
it.each([
  ['a day shift goes on', day, day, '', '01:29', '04'],
  ['until half the time to the next', day, day, '', '01:30', '05'],
  ['with overtime', day, day, '05 00:30', '04:44', '04'],
  ['until half the time from its end', day, day, '05 00:30', '04:45', '05'],
  ['a night shift', night, night, '', '13:59', '04'],
  ['the next night', night, night, '', '14:00', '05'],
  ['overtime after a night shift', night, night, '05 11:00', '16:29', '04'],
  ['a day shift after a night', night, day, '', '07:30', '05'],
  ['nothing follows', night, undefined, '', '11:59', '04'],
  ['nothing follows, after noon', night, undefined, '', '12:00', '05'],
  [
    'nobody clocks out after midnight',
    shiftOf('09:00-18:00', { clockLastTime: 120 }),
    day,
    '',
    '00:01',
    '05',
  ],
  ['clocking out after midnight', shiftOf('14:00-23:00', { clockLastTime: 120 }), day, '', '00:30', '04'],
  ['a shift until midnight', shiftOf('16:00-00:00'), day, '', '00:10', '04'],
  ['a new colleague', undefined, day, '', '00:10', '05'],
] as const)('returns the date of the current shift: %s', (_, yesterday, today, overtime, now, date) => {
  const former = yesterday && dayOf({ shiftVo: yesterday, overtimeEnd: overtime && `2025-03-${overtime}:00` })
  const next = today && dayOf({ date: '2025-03-05', shiftVo: today })
  expect(currentShiftDate(at(`2025-03-05T${now}`), former, next)).toBe(`2025-03-${date}`)
})

const moment = (text: string) => `2025-03-${text}:00`

it('switches to the next shift for the overtime before it', () => {
  const today = dayOf({ date: '2025-03-05', shiftVo: night, overtimeBegin: moment('05 14:00') })
  const dateAt = (time: string) =>
    currentShiftDate(at(`2025-03-05T${time}`), dayOf({ shiftVo: night }), today)
  expect([dateAt('09:59'), dateAt('10:00')]).toEqual(['2025-03-04', '2025-03-05'])
})

it.each([
  ['none', day, [], undefined, undefined],
  ['over midnight, in two entries', day, ['04 18:00-04 23:59', '05 00:00-05 00:30'], undefined, '05 00:30'],
  ['before the next shift', day, ['05 07:00-05 09:00'], undefined, undefined],
  ['both', day, ['05 07:00-05 09:00', '04 18:00-04 21:00'], undefined, '04 21:00'],
  ['after a night shift', night, ['05 06:00-05 11:00'], undefined, '05 11:00'],
  ['of the night before', night, ['04 06:00-04 11:00'], undefined, undefined],
  [
    'after an early shift',
    shiftOf('07:00-15:00'),
    ['04 15:00-04 23:59', '05 00:00-05 02:00'],
    undefined,
    '05 02:00',
  ],
  ['before a night shift', night, ['04 18:00-04 22:00'], '04 18:00', undefined],
  ['around a day shift', day, ['04 07:00-04 20:00'], '04 07:00', '04 20:00'],
  ['half the time since the last shift', night, ['04 14:00-04 16:00'], '04 14:00', undefined],
  ['less than that', night, ['04 13:59-04 16:00'], undefined, undefined],
  ['both sides of a day', night, ['04 06:00-04 12:00', '04 16:00-04 18:00'], undefined, undefined],
  [
    'of the last shift and this one',
    night,
    ['04 18:00-04 20:00', '04 06:00-04 12:00'],
    '04 18:00',
    undefined,
  ],
])('finds the overtime around a shift: %s', (_, shift, spans, begin, end) => {
  const overtime = spans.map(span => span.split('-').map(moment)).map(([stime, etime]) => ({ stime, etime }))
  expect(overtimeBegin(shift, '2025-03-04', overtime)).toBe(begin && moment(begin))
  expect(overtimeEnd(shift, '2025-03-04', overtime)).toBe(end && moment(end))
})

it.each([
  ['until it begins', '03 14:00', '04 09:00', []],
  ['in the morning', '04 09:00', '04 12:00', [0]],
  ['in the afternoon', '04 14:00', '04 18:00', [1]],
  ['for the day', '04 00:00', '05 00:00', [0, 1]],
  ['in between', '04 10:00', '04 17:00', []],
  ['from its end', '04 18:00', '05 12:00', []],
])('finds the clock points excused by leave %s: %j', (_, stime, etime, free) => {
  const points = dayPoints(dayOf({ leave: [[moment(stime), moment(etime)]] }))
  expect(points.flatMap(({ leave }, index) => (leave ? [index] : []))).toEqual(free)
})

it('keeps the order in which the keys first occur', () => {
  const [one, two, three] = [1, 2, 1].map((pair, index) => ({ pair, index }))
  expect(groupBy([one, two, three], 'pair')).toEqual([[one, three], [two]])
})

const clock = (type: 1 | 2, time: string, due: string, commuteTimes = 1) =>
  clockOf(type, `2025-03-04 ${time}:00`, { punchingTimeRequirements: `2025-03-04 ${due}:00`, commuteTimes })
it.each([
  ['without the noon break', [clock(1, '08:55', '09:00'), clock(2, '18:10', '18:00')], 8.25],
  ['a morning into the noon break', [clock(1, '08:50', '09:00'), clock(2, '12:03', '18:00')], 3 + 10 / 60],
  ['an afternoon', [clock(1, '12:45', '09:00'), clock(2, '18:00', '18:00')], 5],
  ['one clock', [clock(1, '08:55', '09:00')], 0],
  ['a morning', [clock(1, '08:00', '08:00'), clock(2, '11:30', '11:30')], 3.5],
  [
    'two pairs, one of them open',
    [clock(1, '08:00', '08:00'), clock(2, '11:30', '11:30'), clock(1, '13:00', '13:00', 2)],
    3.5,
  ],
])('counts worked hours: %s', (_, clocks, hours) => {
  expect(workedHours(dayOf({ clocks }))).toBeCloseTo(hours)
})
