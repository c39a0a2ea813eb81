import { expect, it } from 'vitest'
import type { PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { formatDate } from '@/app/formatting/dates'
import { clockOf, dayOf, shiftOf } from './fixtures'
import { dayWithFlags, dayStatus, getDaysInMonth, getFirstDayOfWeek, makeupProblem } from './status'

const at = (time: string) => new Date(time).getTime()
const on = (more = {}) => clockOf(1, '2025-03-04 09:05:00', more)
const off = (more = {}) => clockOf(2, '2025-03-04 18:05:00', more)
const morning: [string, string][] = [['2025-03-04 09:00:00', '2025-03-04 12:00:00']]
const allDay: [string, string][] = [['2025-03-04 09:00:00', '2025-03-04 18:00:00']]
const evening: [string, string][] = [['2025-03-04 14:00:00', '2025-03-04 18:00:00']]
const untilNine: [string, string][] = [['2025-03-03 14:00:00', '2025-03-04 09:00:00']]
const late = { checkinStatus: 2 } as const
const early = { checkinStatus: 3 } as const
const outside = { locationStatus: 2 } as const
const card = { workflowId: '1', cardPunchingMethod: 2 } as const

/** Expected status of the first clock-in, and of the whole day in the calendar, seen on the next day. */
it.each<[string, PersonalAttendanceRecordVo, string, string | undefined]>([
  ['late after a morning off', dayOf({ clocks: [on(late), off()], leave: morning }), '请假', '正常'],
  ['gone before an afternoon off', dayOf({ clocks: [on(), off(early)], leave: evening }), '正常', '正常'],
  ['on time', dayOf({ clocks: [on(), off()] }), '正常', '正常'],
  ['on time in a leave', dayOf({ clocks: [on(), off()], leave: morning }), '正常', '正常'],
  ['late', dayOf({ clocks: [on(late), off()] }), '迟到', '迟到'],
  ['late, and no end', dayOf({ clocks: [on(late)] }), '迟到', '缺卡'],
  ['late outside', dayOf({ clocks: [on({ ...late, ...outside }), off()] }), '超出打卡范围 迟到', '异常'],
  [
    'outside on a trip',
    dayOf({ clocks: [on(outside), off()], businessTripRecordList: [{ stime: '', etime: '' }] }),
    '超出打卡范围',
    '正常',
  ],
  [
    'made up, late outside',
    dayOf({ clocks: [on({ ...late, ...outside, ...card }), off()] }),
    '迟到 超出打卡范围',
    '异常',
  ],
  ['made up', dayOf({ clocks: [on(card), off(card)] }), '补卡', '补卡'],
  ['left early', dayOf({ clocks: [on(), off({ checkinStatus: 3 })] }), '正常', '早退'],
  ['no begin', dayOf({ clocks: [off()] }), '缺卡', '缺卡'],
  ['nothing', dayOf(), '缺勤', '缺勤'],
  ['nothing on the first day', dayOf({ hireDate: '2025-03-04' }), '缺卡', '缺勤'],
  ['before the first day', dayOf({ hireDate: '2025-03-05' }), '缺卡', undefined],
  ['a morning off', dayOf({ clocks: [off()], leave: morning }), '请假', '正常'],
  ['a day off', dayOf({ leave: allDay }), '请假', '请假'],
  ['off until it begins', dayOf({ leave: untilNine }), '缺勤', '缺勤'],
  [
    'off until flexible work begins',
    dayOf({ leave: untilNine, shiftVo: shiftOf('09:30-18:30', { shiftType: 2 }) }),
    '缺勤',
    '缺勤',
  ],
  ['late where one was off', dayOf({ clocks: [on(late), off()], leave: untilNine }), '迟到', '迟到'],
  ['a rest day', dayOf({ shiftType: 2 }), '', undefined],
  [
    'work on a rest day, in one pair of two',
    dayOf({ shiftType: 2, shiftVo: shiftOf('09:00-12:00 13:00-18:00'), clocks: [on(), off()] }),
    '正常',
    '正常',
  ],
  ['no end on a rest day', dayOf({ shiftType: 2, clocks: [on()] }), '正常', '缺卡'],
])('%s', (_, day, label, dot) => {
  const now = at('2025-03-05T10:00')
  const stated = dayWithFlags(day, now)
  expect(stated.points[0].states.map(({ label }) => label).join(' ')).toBe(label)
  expect(dayStatus(stated, now)?.label).toBe(dot)
})

it.each([
  ['before work', dayOf(), '2025-03-04T08:00', '正常'],
  ['nobody came yet', dayOf(), '2025-03-04T10:00', '缺卡'],
  ['at work', dayOf({ clocks: [on()] }), '2025-03-04T10:00', '正常'],
  ['not yet begun', dayOf(), '2025-03-03T23:00', undefined],
  ['a night shift under way', dayOf({ shiftVo: shiftOf('22:00-06:00') }), '2025-03-05T00:10', '缺卡'],
  ['about to leave a night shift', dayOf({ shiftVo: shiftOf('22:00-06:00') }), '2025-03-05T06:29', '缺卡'],
  ['a missed night shift', dayOf({ shiftVo: shiftOf('22:00-06:00') }), '2025-03-05T06:30', '缺勤'],
  ['a free day', dayOf({ shiftVo: shiftOf('09:00-18:00', { shiftType: 3 }) }), '2025-03-04T19:00', undefined],
])('returns the status of a day so far: %s', (_, day, now, dot) => {
  expect(dayStatus(dayWithFlags(day, at(now)), at(now))?.label).toBe(dot)
})

const overtimeEnd = '2025-03-05 00:30:00'
it.each([
  ['at work', dayOf({ clocks: [on()] }), '04T17:59', ''],
  ['about to leave', dayOf({ clocks: [on()] }), '04T18:29', ''],
  ['forgotten', dayOf({ clocks: [on()] }), '04T18:30', '缺卡'],
  ['overtime', dayOf({ clocks: [on()], overtimeEnd }), '05T00:59', ''],
  ['forgotten after overtime', dayOf({ clocks: [on()], overtimeEnd }), '05T01:00', '缺卡'],
  ['an afternoon off', dayOf({ clocks: [on()], leave: evening }), '04T10:00', '请假'],
  ['left before the end', dayOf({ clocks: [on(), off(early)] }), '04T17:00', '早退'],
])('returns the status of the last point: %s', (_, day, now, label) => {
  const { points } = dayWithFlags(day, at(`2025-03-${now}`))
  expect(points[1].states.map(({ label }) => label).join(' ')).toBe(label)
})

it('lists the days of a month', () => {
  expect(getDaysInMonth('2024-02').at(-1)).toEqual({ day: 29, dayStr: '2024-02-29' })
  expect(getDaysInMonth('2024-12')).toHaveLength(31)
  expect(getFirstDayOfWeek('2024-09')).toBe(0)
  expect(getFirstDayOfWeek('2024-05')).toBe(3)
})

const rule = { reissueCardRuleId: '1', quantityRequested: 3, reissueCardTimeLimit: 7 }
it.each([
  ['no rule', {}, 9, 60, ''],
  ['the last card of the month', rule, 2, 6, ''],
  ['too many', rule, 3, 6, '补卡次数已超过'],
  ['none allowed', { ...rule, quantityRequested: 0 }, 0, 6, '补卡次数已超过'],
  ['too late', rule, 2, 8, '补卡时间已超时'],
  ['no days back', { reissueCardRuleId: '1' }, 2, 1, '补卡时间已超时'],
])('checks the request to correct a missed clock record: %s', (_, rule, made, days, problem) => {
  const now = at('2025-03-20T09:00')
  expect(makeupProblem(rule, made, formatDate(now - days * 24 * 3600_000), now)).toBe(problem)
})
