import { expect, it } from 'vitest'
import type { CheckinRecordDetailsVo } from '@/api/records/attendance'
import { cardDateTime, clocksOf, incompletePair, makeupCardProblem } from './makeupCard'

const now = new Date(2025, 2, 7, 9).getTime()
const rule = { reissueCardRuleId: 'a', quantityRequested: 3, isMandatory: 1, reissueCardTimeLimit: 3 }
const at = (attendanceDate: string, makeupCardTime = '18:00') =>
  ({ attendanceDate, makeupCardTime, checkinType: 2, commuteTimes: 1 }) as const
const shiftOf = (officeTime: string, closingTime: string) => ({
  shiftType: 1 as const,
  shiftName: '',
  commuteTimes: 1,
  shiftTimeVos: [{ shiftTimeId: '', shiftId: '', serialNumber: 1, officeTime, closingTime }],
})
const [office, night] = [shiftOf('09:00', '18:00'), shiftOf('22:00', '06:00')]
const begins = { attendanceDate: '2025-03-01', checkinType: 1, commuteTimes: 1, workflowId: '1' } as const
const cards = (count: number) => Array.from({ length: count }, () => begins)

it.each([
  [at('2025-03-06', ''), rule, 9, office, '请选择考勤时间'],
  [at('2025-03-06'), rule, 3, office, '当月申请补卡次数已超过3次'],
  [at('2025-03-06'), { ...rule, isMandatory: 0 }, 3, office, ''],
  [at(''), rule, 0, office, '请选择考勤日期'],
  [at('2025-03-05'), rule, 2, office, ''],
  [at('2025-03-03'), rule, 2, office, '补卡申请时间已超过3天'],
  [at('2025-03-06'), { ...rule, reissueCardTimeLimit: 0 }, 0, office, '补卡申请时间已超过0天'],
  [at('2020-01-01'), null, 99, office, ''],
  [at('2025-03-07', '09:01'), null, 0, office, '补卡时间还没有到'],
  [at('2025-03-06', '10:00'), rule, 0, night, '补卡时间还没有到'],
  [at('2025-03-03', '09:30'), rule, 0, night, ''],
  [{ ...at('2025-03-01', '09:00'), checkinType: 1 as const }, rule, 1, office, '该班次已申请补卡'],
])('checks makeup card %o with rule %o and %d earlier cards', (card, rule, made, shiftVo, problem) => {
  expect(makeupCardProblem(card, { shiftVo, rule, cards: cards(made) }, now)).toBe(problem)
})

it.each([
  [office, '', '18:05', '06 18:05'],
  [office, '', '00:40', '07 00:40'],
  [night, '', '06:00', '07 06:00'],
  [undefined, '', '06:00', '06 06:00'],
  [office, '07:00', '07:00', '07 07:00'],
  [office, '10:00', '10:00', '07 10:00'],
  [office, '10:00', '20:00', '06 20:00'],
])(
  'with shift %o and overtime until "%s", clocking out at %s is dated March %s',
  (shiftVo, end, time, moment) => {
    const overtimeEnd = end && `2025-03-07 ${end}:00`
    expect(cardDateTime(at('2025-03-06', time), { shiftVo, overtimeEnd })).toBe(`2025-03-${moment}`)
  },
)

const clock = (commuteTimes: number, checkinType: 1 | 2, checkinTime: string) => {
  const latest = { commuteTimes, checkinType, checkinTime, checkinRecordDetailsHisId: checkinTime }
  return { ...latest, checkinRecordDetailsHis: [{ checkinTime: 'earlier' }, latest] }
}
const day = (...clocks: ReturnType<typeof clock>[]) => ({
  shiftId: 'day',
  shiftVo: {
    shiftType: 1 as const,
    shiftName: '',
    commuteTimes: 2,
    shiftTimeVos: [
      { shiftTimeId: '', shiftId: '', serialNumber: 1, officeTime: '09:00', closingTime: '12:00' },
      { shiftTimeId: '', shiftId: '', serialNumber: 2, officeTime: '13:00', closingTime: '18:00' },
    ],
  },
  checkinRecordDetailsVos: clocks as unknown as CheckinRecordDetailsVo[],
})
const morning = [clock(1, 1, '2025-03-06 08:58'), clock(1, 2, '2025-03-06 12:01')]

it('finds the first pair with a missing clock-in or clock-out', () => {
  expect(incompletePair(day())).toBe(1)
  expect(incompletePair(day(...morning))).toBe(2)
  expect(incompletePair(day(...morning, clock(2, 1, '13:00'), clock(2, 2, '18:00')))).toBeUndefined()
  expect(incompletePair({})).toBeUndefined()
})

it('lists the clock-in and clock-out of a pair, with placeholders', () => {
  const card = day(...morning.toReversed(), clock(2, 2, '2025-03-06 18:03'))
  const times = (pair: number) => clocksOf(card, pair).map(clock => clock.checkinTime)
  expect(times(1)).toEqual(['2025-03-06 08:58', '2025-03-06 12:01'])
  expect(times(2)).toEqual(['', '2025-03-06 18:03'])
  expect(clocksOf({}, '').map(({ checkinType }) => checkinType)).toEqual([1, 2])
})
