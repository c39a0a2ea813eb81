import type { CardRule, PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { padZero, dateFormats } from '@/app/formatting/dates'
import { addDays, hour, minute, toTimestamp } from '@/app/formatting/dateMath'
import { overlapsShift } from '@/components/approvals/rules/hours'
import { dayPoints, type DayPoint } from './points'

export interface AttendanceStatus {
  /** Missing if the legend doesn't show the status. */
  value?: number
  label: string
  color: string
}

export const statusList = [
  { value: 1, label: '迟到', color: '#FFA07A' },
  { value: 2, label: '早退', color: '#FFB6C1' },
  { value: 3, label: '缺勤', color: '#800080' },
  { value: 4, label: '请假', color: '#008000' },
  { value: 5, label: '缺卡', color: '#708090' },
  { value: 6, label: '异常', color: '#FF007F' },
  { value: 7, label: '补卡', color: '#8B4513' },
  { value: 0, label: '正常', color: '#00BFFF' },
] as const satisfies AttendanceStatus[]
export const [late, early, absent, onLeave, missing, abnormal, madeUp, normal] = statusList
export const outOfRange: AttendanceStatus = { label: '超出打卡范围', color: '#C280FF' }

export const weekList = [...'日一二三四五六']

/** A clock record only counts as missing this long after its due time, since users may be on the way. */
const gracePeriod = 30 * minute

/** Returns when a day is over: at midnight or, if that is later, when the last clock record counts as missing. */
export const dayEndsAt = (day: PersonalAttendanceRecordVo) =>
  Math.max(
    toTimestamp(`${addDays(day.date, 1)} 00:00`),
    ...dayPoints(day).map(({ latestDueAt }) => toTimestamp(latestDueAt) + gracePeriod || 0),
  )

export const countsAsMissingAt = ({ date }: PersonalAttendanceRecordVo, { latestDueAt }: DayPoint) =>
  toTimestamp(latestDueAt || `${addDays(date, 1)} 00:00`) + gracePeriod

/** Whether the day has neither a clock record nor leave. */
const isUnexcused = (day: PersonalAttendanceRecordVo) =>
  !day.checkinRecordVo?.checkinRecordDetailsVos.length &&
  !day.leaveInfoDetailVos.some(leave => overlapsShift(day, leave))

/**
 * Returns all statuses of a clock-in or clock-out, the most important first: it can be late and out of range. Empty
 * if it isn't due, or the user still has time.
 */
export function pointStates(
  day: PersonalAttendanceRecordVo,
  point: DayPoint,
  now: number,
): AttendanceStatus[] {
  const { clock, leave, serialNumber } = point
  if (!clock) {
    if (leave) return [onLeave]
    const clocks = day.checkinRecordVo?.checkinRecordDetailsVos ?? []
    // On days off, users needn't work all periods of the shift.
    const isDue = day.shiftType === 1 || clocks.some(({ commuteTimes }) => commuteTimes === serialNumber)
    if (!isDue || now < countsAsMissingAt(day, point)) return []
    const { date, hireDate, resignationDate } = day
    const isEmployed = !!hireDate && date > hireDate && (!resignationDate || date < resignationDate)
    return [isEmployed && isUnexcused(day) && now >= dayEndsAt(day) ? absent : missing]
  }
  const { checkinStatus, locationStatus, cardPunchingMethod } = clock
  const rangeStates = locationStatus === 2 ? [outOfRange] : []
  const isPlainClock = checkinStatus === 1 && cardPunchingMethod === 1
  if (leave) return isPlainClock && !rangeStates.length ? [normal] : [onLeave, ...rangeStates]
  const time = { 1: [], 2: [late], 3: [early] }[checkinStatus]
  const states = clock.workflowId ? [...time, ...rangeStates] : [...rangeStates, ...time]
  return states.length ? states : [isPlainClock ? normal : madeUp]
}

export const isMissing = (state?: AttendanceStatus) => state === absent || state === missing

export function dayWithFlags(day: PersonalAttendanceRecordVo, now: number) {
  const details = day.checkinRecordVo?.checkinRecordDetailsVos ?? []
  const points = dayPoints(day).map(point => ({ ...point, states: pointStates(day, point, now) }))
  const states = points.flatMap(point => point.states)
  const isHired = !day.hireDate || day.date >= day.hireDate
  return {
    ...day,
    points,
    isHired,
    /** Whether attendance counts on this day: on work days, and on days off with clock records. */
    isCounted: isHired && (day.shiftType === 1 || (day.shiftType === 2 && details.length > 0)),
    isBeLate: states.includes(late),
    isLeaveEarly: states.includes(early),
    isAbsent: day.shiftType === 1 && isUnexcused(day) && now >= dayEndsAt(day),
    isLackCard: states.some(isMissing),
    isAbnormal:
      states.includes(outOfRange) && !day.businessTripRecordList.length && !day.outingRecordList.length,
    isCardReplacement: points.length > 0 && points.every(({ clock }) => clock?.workflowId),
  }
}

export type DayWithFlags = ReturnType<typeof dayWithFlags>
export type PointWithStates = DayWithFlags['points'][number]

/** Status of the whole day, for its dot in the calendar. Undefined without a dot. */
export function dayStatus(day: DayWithFlags, now: number): AttendanceStatus | undefined {
  const isFree = day.shiftVo?.shiftType === 3
  if (!day.isCounted || !day.shiftId) return undefined
  if (now < toTimestamp(`${day.date} 00:00`) || (isFree && now < dayEndsAt(day))) return undefined
  if (day.points.length && day.points.every(({ leave }) => leave)) return onLeave
  if (day.isAbsent) return absent
  if (day.isAbnormal) return abnormal
  if (day.isLackCard) return missing
  if (day.isLeaveEarly) return early
  if (day.isBeLate) return late
  return day.isCardReplacement ? madeUp : normal
}

/** `month` is "YYYY-MM". */
export function getDaysInMonth(month: string) {
  const [year, number] = month.split('-').map(Number)
  return Array.from({ length: new Date(year, number, 0).getDate() }, (_, index) => ({
    day: index + 1,
    dayStr: `${month}-${padZero(index + 1)}`,
  }))
}

/** 0 is Sunday. */
export const getFirstDayOfWeek = (month: string) => dateFormats(`${month}-01`).week

/** Returns why the user can't request the correction of a missed clock record. */
export function makeupProblem(
  { reissueCardRuleId, quantityRequested, reissueCardTimeLimit = 0 }: Partial<CardRule>,
  requestedCount: number,
  time: string,
  now: number,
) {
  if (!reissueCardRuleId) return ''
  if (quantityRequested !== undefined && requestedCount >= quantityRequested) return '补卡次数已超过'
  return now - toTimestamp(time) < reissueCardTimeLimit * 24 * hour ? '' : '补卡时间已超时'
}
