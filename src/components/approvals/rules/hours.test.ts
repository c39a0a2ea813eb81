import { expect, it } from 'vitest'
import type { PersonalAttendanceRecordVo, ShiftVo } from '@/api/records/attendance'
import { clockPointsOf } from '@/app/formatting/shiftTimes'
import {
  leaveHoursByDay,
  conflictsWithLeave,
  isInDateRange,
  conflictsWithOvertime,
  leaveProblem,
  overtimeHours,
  overtimeProblem,
} from './hours'

type Times = readonly string[]

const shift = (times: Times, breakTimes = '', shiftType: ShiftVo['shiftType'] = 1): ShiftVo => {
  const [noonBreakStime, noonBreakEtime] = breakTimes.split('-')
  const shiftTimeVos = times.map((text, index) => {
    const [officeTime, closingTime] = text.split('-')
    return { shiftTimeId: `${index}`, shiftId: 'a', serialNumber: index + 1, officeTime, closingTime }
  })
  return {
    shiftType,
    shiftName: '',
    commuteTimes: times.length,
    noonBreakStime,
    noonBreakEtime,
    shiftTimeVos,
  }
}

const day = (date: string, shiftVo?: ShiftVo, shiftType: 1 | 2 = 1): PersonalAttendanceRecordVo => ({
  date,
  shiftType,
  shiftVo,
  leaveInfoDetailVos: [],
  outingRecordList: [],
  businessTripRecordList: [],
  overtimeRecordDetailVos: [],
})

it.each<[Times, string[]]>([
  [['22:00-06:00'], ['01 22:00:00', '02 06:00:00']],
  [
    ['18:00-23:00', '00:00-04:00'],
    ['01 18:00:00', '01 23:00:00', '02 00:00:00', '02 04:00:00'],
  ],
  [
    ['09:00-12:00', '13:00-18:00'],
    ['01 09:00:00', '01 12:00:00', '01 13:00:00', '01 18:00:00'],
  ],
  [
    ['20:00-23:00', '23:00-02:00'],
    ['01 20:00:00', '01 23:00:00', '02 23:00:00', '02 02:00:00'],
  ],
  [['09:00-'], ['01 09:00:00', '']],
])('scheduled clock-ins and clock-outs of %j', (times, expected) => {
  const points = clockPointsOf(shift(times).shiftTimeVos, { date: '2025-03-01' })
  expect(points.map(point => point.clockInTime.replace('2025-03-', ''))).toEqual(expected)
})

const office = shift(['09:00-18:00'], '12:00-13:30')
const halves = shift(['09:00-12:00', '13:00-18:00'], '12:00-13:00')
const night = shift(['22:00-06:00'])

it.each<[string, ShiftVo, string, string, [string, number][], (1 | 2)?]>([
  ['a whole day', office, '03 09:00', '03 18:00', [['03', 7.5]]],
  ['an afternoon', office, '03 14:00', '03 18:00', [['03', 4]]],
  ['a part of the noon break', office, '03 09:00', '03 12:30', [['03', 3]]],
  ['nothing but a part of the noon break', office, '03 12:00', '03 13:00', [['03', 0]]],
  [
    'two days',
    office,
    '03 00:00',
    '04 23:00',
    [
      ['03', 7.5],
      ['04', 7.5],
    ],
  ],
  [
    'an end when the next day begins',
    office,
    '03 09:00',
    '04 09:00',
    [
      ['03', 7.5],
      ['04', 0],
    ],
  ],
  ['a break between two pairs', halves, '03 09:00', '03 18:00', [['03', 8]]],
  ['a rest day with hours', office, '03 09:00', '03 18:00', [['03', 9]], 2],
  ['flexible hours', shift(['09:00-18:00'], '', 2), '03 09:00', '03 18:00', []],
  ['a night', night, '03 23:00', '04 05:00', [['03', 6]]],
  ['times without an end', shift(['09:00-']), '03 09:00', '03 18:00', []],
])('leave: %s', (_, shiftVo, start, end, expected, shiftType) => {
  const days = ['2025-03-03', '2025-03-04'].map(date => day(date, shiftVo, shiftType))
  const entries = leaveHoursByDay(days, `2025-03-${start}:00`, `2025-03-${end}:00`, 2, 'u1')
  expect(entries.map(entry => [entry.leaveDate.slice(-2), entry.duration])).toEqual(expected)
})

const nights = [1, 2].map(date => day(`2025-03-0${date}`, night))
it('the hours after midnight belong to the shift of the day before', () => {
  const [entry, ...others] = leaveHoursByDay(nights, '2025-03-02 02:00:00', '2025-03-02 06:00:00', 1, 'u1')
  expect(entry).toMatchObject({ leaveDate: '2025-03-01', duration: 4, stime: '2025-03-02 02:00:00' })
  expect(others).toEqual([])
  expect(leaveHoursByDay(nights, '2025-03-02 06:00:00', '2025-03-02 12:00:00', 1, 'u1')).toEqual([])
  const overtime = { overtimeDate: '2025-03-02', stime: '04:00', etime: '08:00', duration: 2 }
  expect(overtimeHours(overtime, nights)).toBe('2.0')
  expect(overtimeProblem(2, [overtime], nights)).toBe('')
  expect(overtimeProblem(20, [overtime], nights)).toBe('时长不能超过2小时')
})

it('leave of the previous night conflicts only if the times overlap', () => {
  const taken = { stime: '2025-03-02 02:00:00', etime: '2025-03-02 06:00:00' }
  const days = [{ ...nights[0], leaveInfoDetailVos: [taken] }, nights[1]]
  expect(conflictsWithLeave(days, taken)).toBe(true)
  expect(conflictsWithLeave(days, { stime: '2025-03-02 22:00:00', etime: '2025-03-02 23:00:00' })).toBe(false)
  expect(conflictsWithLeave(days, { stime: '2025-03-01 22:00:00', etime: '2025-03-01 23:00:00' })).toBe(true)
})

/** Existing and requested leave, as days and hours of March. */
it.each<[string, ShiftVo, taken: [string, string], asked: [string, string], isRefused: boolean]>([
  ['the night before a night off', night, ['02 22:00', '03 06:00'], ['01 22:00', '02 06:00'], false],
  ['both nights', night, ['02 22:00', '03 06:00'], ['01 22:00', '03 06:00'], true],
  ['a morning after a night off', night, ['01 22:00', '02 06:00'], ['02 06:00', '02 12:00'], false],
  ['the afternoon of a morning off', office, ['02 09:00', '02 12:00'], ['02 14:00', '02 18:00'], true],
  ['a day until which one is off', office, ['01 14:00', '02 09:00'], ['02 14:00', '02 18:00'], false],
  [
    'the evening of a morning off and the next day',
    office,
    ['01 09:00', '01 12:00'],
    ['01 18:00', '02 18:00'],
    false,
  ],
  ['until a day off begins', office, ['02 09:00', '02 18:00'], ['01 14:00', '02 09:00'], false],
])('requests leave: %s', (_, shiftVo, taken, asked, isRefused) => {
  const [earlier, leave] = [taken, asked].map(span => {
    const [stime, etime] = span.map(time => `2025-03-${time}:00`)
    return { stime, etime }
  })
  const days = [1, 2, 3].map(date => ({ ...day(`2025-03-0${date}`, shiftVo), leaveInfoDetailVos: [earlier] }))
  expect(conflictsWithLeave(days, leave)).toBe(isRefused)
})

it.each([
  [7.5, [7.5], ''],
  [9.1, [], '时长不能超过9小时'],
  [18, [9, 9], ''],
  [10, [10], '时长不能超过9小时'],
  [20, [9, 9], '时长不能超过18小时'],
  ['30', [9], '时长不能超过9小时'],
])('checks %s hours of leave on days with %j hours', (duration, days, problem) => {
  const times = { stime: '2025-03-03 09:00:00', etime: '2025-03-03 18:00:00' }
  const entries = days.map(duration => ({ ...times, duration }))
  expect(leaveProblem({ ...times, duration }, entries)).toBe(problem)
})

it('a leave entry spans all shift periods of its day', () => {
  const [entry] = leaveHoursByDay(
    [day('2025-03-03', halves)],
    '2025-03-03 10:00:00',
    '2025-03-03 20:00:00',
    2,
    'u1',
  )
  expect(entry).toMatchObject({
    stime: '2025-03-03 10:00:00',
    etime: '2025-03-03 18:00:00',
    leaveType: 2,
    userId: 'u1',
  })
})

it.each<[string, string, string, ShiftVo | undefined, (1 | 2)?]>([
  ['17:00', '20:00', '2.0', office],
  ['17:00', '20:00', '3.0', office, 2],
  ['17:00', '20:00', '3.0', undefined],
  ['18:00', '18:00', '0.0', office],
  ['08:30', '19:15', '1.8', office],
])('overtime from %s to %s counts %s hours', (stime, etime, hours, shiftVo, shiftType) => {
  const days = [day('2025-03-03', shiftVo, shiftType)]
  expect(overtimeHours({ overtimeDate: '2025-03-03', stime, etime }, days)).toBe(hours)
})

it('includes both ends of a period', () => {
  const within = (time: string) => isInDateRange('2025-03-03 19:00:00', '2025-03-03 21:00:00', time)
  expect(['18:59', '19:00', '21:00', '21:01'].map(time => within(`2025-03-03 ${time}:00`))).toEqual([
    false,
    true,
    true,
    false,
  ])
})

it.each([
  ['18:00', '19:00', true],
  ['17:00', '18:59', false],
  ['19:30', '20:00', true],
  ['18:00', '22:00', true],
  ['21:00', '22:00', true],
  ['21:01', '22:00', false],
  ['', '22:00', false],
])('overtime from %s to %s conflicts with overtime from 19:00 to 21:00: %s', (stime, etime, meets) => {
  const earlier = [{ stime: '2025-03-03 19:00:00', etime: '2025-03-03 21:00:00' }]
  expect(conflictsWithOvertime([{ overtimeDate: '2025-03-03', stime, etime }], earlier)).toBe(meets)
  expect(conflictsWithOvertime([{ overtimeDate: '2025-03-04', stime, etime }], earlier)).toBe(false)
})
