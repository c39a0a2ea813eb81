import type { CardRule, PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { addZorro } from '@/app/dates'
import { isDateRange } from '@/components/approvals/rules/hours'
import { dayAfter, hour, momentOf } from './moments'
import { dayPoints, type CheckCardInfo, type DayPoint } from './points'

export interface ClockStatus {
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
] as const satisfies ClockStatus[]
const [late, early, absent, onLeave, missing, abnormal, madeUp, normal] = statusList

export const weekList = [...'日一二三四五六']

type Span = PersonalAttendanceRecordVo['outingRecordList'][number]

/** The first of the spans in which a moment lies. */
export const spanAt = <Found extends Span>(spans: readonly Found[], time: string) =>
  spans.find(({ stime, etime }) => isDateRange(stime, etime, time))

export const isLeaveFn = (time: string, spans: readonly Span[]) => !!spanAt(spans, time)

/** A day is over at midnight, or with its last clock point: a night shift is not missed while it runs. */
export const isOver = (day: PersonalAttendanceRecordVo, now: number) =>
  now >= momentOf(`${day.date} 00:00`) + 24 * hour &&
  dayPoints(day).every(({ clockInTime }) => !clockInTime || momentOf(clockInTime) <= now)

/** How one clock point of a day stands. */
export function status(
  day: PersonalAttendanceRecordVo,
  record: CheckCardInfo | undefined,
  time: string,
  now: number,
): ClockStatus {
  if (record?.checkinStatus === 1 && record.cardPunchingMethod === 1 && record.locationStatus === 1)
    return { label: normal.label, color: normal.color }
  if (isLeaveFn(time, day.leaveInfoDetailVos)) return onLeave
  if (record?.locationStatus === 2 && !record.workflowId) return { label: '超出打卡范围', color: '#C280FF' }
  if (record) {
    if (record.checkinStatus === 2) return late
    if (record.checkinStatus === 3) return early
    return record.cardPunchingMethod === 2 ? madeUp : normal
  }
  const { date, hireDate, resignationDate, leaveInfoDetailVos } = day
  const isEmployed = !!hireDate && date > hireDate && (!resignationDate || date < resignationDate)
  const isEmpty = !day.checkinRecordVo?.checkinRecordDetailsVos.length && !leaveInfoDetailVos.length
  return isEmployed && isEmpty && isOver(day, now) ? absent : missing
}

/** Whether a clock point with this status can be made up for. */
export const isMissed = (state?: ClockStatus, record?: CheckCardInfo) =>
  (state?.value === absent.value || state?.value === missing.value) && !record?.workflowId

/** How a clock point shows: one that can still be clocked lacks nothing. */
export function shownStatus(
  day: PersonalAttendanceRecordVo,
  { checkCardInfo, clockInTime }: Pick<DayPoint, 'checkCardInfo' | 'clockInTime'>,
  now: number,
) {
  const state = status(day, checkCardInfo, clockInTime, now)
  const isDue = now >= momentOf(clockInTime || `${dayAfter(day.date, 1)} 00:00`)
  return isDue || !isMissed(state, checkCardInfo) ? state : undefined
}

/** How a day stands as a whole. A day of which nothing is known has no flags. */
export function clockInItemTransform<Day extends PersonalAttendanceRecordVo>(day: Day, now: number) {
  const details = day.checkinRecordVo?.checkinRecordDetailsVos ?? []
  const leaves = day.leaveInfoDetailVos
  const pairs = day.shiftVo?.commuteTimes
  return {
    ...day,
    isHire: !day.hireDate || day.date >= day.hireDate,
    isBeLate: details.some(({ checkinStatus }) => checkinStatus === 2),
    isLeaveEarly: details.some(({ checkinStatus }) => checkinStatus === 3),
    isLeave: leaves.length > 0,
    isAbsence: day.shiftType === 1 && !details.length && !leaves.length && isOver(day, now),
    /** A point whose time has passed has neither a clock nor a leave. */
    isLackCard: dayPoints(day).some(
      ({ checkCardInfo, clockInTime }) =>
        !checkCardInfo && momentOf(clockInTime) <= now && !isLeaveFn(clockInTime, leaves),
    ),
    isAbnormal:
      details.some(({ locationStatus }) => locationStatus === 2) &&
      !day.businessTripRecordList.length &&
      !day.outingRecordList.length,
    isCardReplacement:
      !!pairs && details.length >= 2 * pairs && details.every(({ workflowId }) => workflowId),
  }
}

export type DayWithFlags = ReturnType<typeof clockInItemTransform<PersonalAttendanceRecordVo>>

/** The colour of the dot under a day of the calendar; nothing for days that have none. */
export function dotOf(day: DayWithFlags, now: number): ClockStatus | undefined {
  const isWork = day.shiftType === 1
  const hasWorked = day.shiftType === 2 && !!day.checkinRecordVo?.checkinRecordDetailsVos.length
  const isFree = day.shiftVo?.shiftType === 3
  if (!(isWork || hasWorked) || !day.isHire || !day.shiftId) return undefined
  if (now < momentOf(`${day.date} 00:00`) || (isFree && !isOver(day, now))) return undefined
  const points = dayPoints(day)
  if (day.isLeave && points.every(({ clockInTime }) => isLeaveFn(clockInTime, day.leaveInfoDetailVos)))
    return onLeave
  if (day.isAbsence) return absent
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
    dayStr: `${month}-${addZorro(index + 1)}`,
  }))
}

/** 0 is Sunday. */
export const getFirstDayOfWeek = (month: string) => new Date(momentOf(`${month}-01 00:00`)).getDay()

/** Why a clock point can't be made up for; `made` is the number of cards of the month. */
export function makeupProblem(
  { reissueCardRuleId, quantityRequested, reissueCardTimeLimit = 0 }: Partial<CardRule>,
  made: number,
  time: string,
  now: number,
) {
  if (!reissueCardRuleId) return ''
  if (quantityRequested !== undefined && made >= quantityRequested) return '补卡次数已超过'
  return now - momentOf(time) < reissueCardTimeLimit * 24 * hour ? '' : '补卡时间已超时'
}
