import type { CardRule, PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { padZero, dateFormats } from '@/app/formatting/dates'
import { addDays, hour, minute, toTimestamp } from '@/app/formatting/dateMath'
import { overlapsShift } from '@/components/approvals/rules/hours'
import { dayPoints, type DayPoint } from './points'

export interface AttendanceStatus {
  /** What stands outside of the legend has none. */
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

/** Until a clock is missing: the user may be on the way. */
const grace = 30 * minute

/**
 * A day is over at midnight, or when its last clock is missing: whoever leaves a night shift without having clocked its
 * begin was there.
 */
export const dayEndsAt = (day: PersonalAttendanceRecordVo) =>
  Math.max(
    toTimestamp(`${addDays(day.date, 1)} 00:00`),
    ...dayPoints(day).map(({ latestDueAt }) => toTimestamp(latestDueAt) + grace || 0),
  )

/** From when on a clock is missing. */
export const countsAsMissingAt = ({ date }: PersonalAttendanceRecordVo, { latestDueAt }: DayPoint) =>
  toTimestamp(latestDueAt || `${addDays(date, 1)} 00:00`) + grace

/** Nobody has clocked, and no leave excuses it. */
const isEmpty = (day: PersonalAttendanceRecordVo) =>
  !day.checkinRecordVo?.checkinRecordDetailsVos.length &&
  !day.leaveInfoDetailVos.some(leave => overlapsShift(day, leave))

/**
 * How a clock point of a day stands, the most important first: a clock can be late, and outside of the range as well.
 * Nothing while its clock is still to come. All that shows or counts late, early and missing clocks asks here.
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
    // Whoever comes on a day off need not come for each pair.
    const isDue = day.shiftType === 1 || clocks.some(({ commuteTimes }) => commuteTimes === serialNumber)
    if (!isDue || now < countsAsMissingAt(day, point)) return []
    const { date, hireDate, resignationDate } = day
    const isEmployed = !!hireDate && date > hireDate && (!resignationDate || date < resignationDate)
    return [isEmployed && isEmpty(day) && now >= dayEndsAt(day) ? absent : missing]
  }
  const { checkinStatus, locationStatus, cardPunchingMethod } = clock
  const place = locationStatus === 2 ? [outOfRange] : []
  const isUsual = checkinStatus === 1 && cardPunchingMethod === 1
  if (leave) return isUsual && !place.length ? [normal] : [onLeave, ...place]
  const time = { 1: [], 2: [late], 3: [early] }[checkinStatus]
  const states = clock.workflowId ? [...time, ...place] : [...place, ...time]
  return states.length ? states : [isUsual ? normal : madeUp]
}

export const isMissing = (state?: AttendanceStatus) => state === absent || state === missing

/** A day with its clock points and how it stands as a whole. A day of which nothing is known has no flags. */
export function dayWithFlags(day: PersonalAttendanceRecordVo, now: number) {
  const details = day.checkinRecordVo?.checkinRecordDetailsVos ?? []
  const points = dayPoints(day).map(point => ({ ...point, states: pointStates(day, point, now) }))
  const states = points.flatMap(point => point.states)
  const isHired = !day.hireDate || day.date >= day.hireDate
  return {
    ...day,
    points,
    isHired,
    /** Its clock points count: it is a work day, or someone came on a rest day. */
    isCounted: isHired && (day.shiftType === 1 || (day.shiftType === 2 && details.length > 0)),
    isBeLate: states.includes(late),
    isLeaveEarly: states.includes(early),
    isAbsent: day.shiftType === 1 && isEmpty(day) && now >= dayEndsAt(day),
    isLackCard: states.some(isMissing),
    isAbnormal:
      states.includes(outOfRange) && !day.businessTripRecordList.length && !day.outingRecordList.length,
    isCardReplacement: points.length > 0 && points.every(({ clock }) => clock?.workflowId),
  }
}

export type DayWithFlags = ReturnType<typeof dayWithFlags>
export type StatedPoint = DayWithFlags['points'][number]

/** The colour of the dot under a day of the calendar; nothing for days that have none. */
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

/** The days of a month ("YYYY-MM"). */
export function getDaysInMonth(month: string) {
  const [year, number] = month.split('-').map(Number)
  return Array.from({ length: new Date(year, number, 0).getDate() }, (_, index) => ({
    day: index + 1,
    dayStr: `${month}-${padZero(index + 1)}`,
  }))
}

/** 0 is Sunday. */
export const getFirstDayOfWeek = (month: string) => dateFormats(`${month}-01`).week

/** Why a clock point can't be made up for; `made` is the number of cards of the month. */
export function makeupProblem(
  { reissueCardRuleId, quantityRequested, reissueCardTimeLimit = 0 }: Partial<CardRule>,
  made: number,
  time: string,
  now: number,
) {
  if (!reissueCardRuleId) return ''
  if (quantityRequested !== undefined && made >= quantityRequested) return '补卡次数已超过'
  return now - toTimestamp(time) < reissueCardTimeLimit * 24 * hour ? '' : '补卡时间已超时'
}
