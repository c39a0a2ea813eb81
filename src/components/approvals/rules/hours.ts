import type { PersonalAttendanceRecordVo, ShiftPair } from '@/api/records/attendance'
import { formatDate, timeToDate } from '@/app/formatting/dates'
import { clockPointsOf } from '@/app/formatting/shiftTimes'
import { roundToTenth } from '@/app/formatting/values'
import { LeaveInfoDetailEdit, type Hours } from './records'

type Day = Pick<PersonalAttendanceRecordVo, 'date' | 'shiftType' | 'shiftVo'>

/** Date-times as milliseconds. */
type Span = [from: number, to: number]

const moment = (text: string) => timeToDate(text)?.getTime() ?? NaN
const spanOf = (from: string, to: string): Span => [moment(from), moment(to)]
const common = (one: Span, other: Span): Span => [Math.max(one[0], other[0]), Math.min(one[1], other[1])]
/** 0 as well when an end is missing. */
const length = ([from, to]: Span) => Math.max(0, to - from || 0)

export const totalHours = (days: readonly { duration: number | string }[]) =>
  roundToTenth(days.reduce((sum, { duration }) => sum + (Number(duration) || 0), 0))
const hoursOf = (milliseconds: number) => roundToTenth(milliseconds / 3600_000)

export const isInDateRange = (start: string, end: string, time: string) =>
  moment(start) <= moment(time) && moment(time) <= moment(end)

/** The on/off pairs of the days; without the flag only of days with fixed hours. */
export function shiftPairs(days: readonly Day[], allShifts = false): ShiftPair[] {
  const points = days.flatMap(({ date, shiftType, shiftVo }, coordinateIndex) => {
    if (!shiftVo || !(allShifts || Number(shiftVo.shiftType) === 1)) return []
    const { noonBreakStime, noonBreakEtime } = shiftVo
    const day = {
      isWork: Number(shiftType) === 1,
      date,
      coordinateIndex,
      noonBreakStime: noonBreakStime ? `${date} ${noonBreakStime}` : '',
      noonBreakEtime: noonBreakEtime ? `${date} ${noonBreakEtime}` : '',
    }
    return clockPointsOf(
      (shiftVo.shiftTimeVos ?? []).map(time => ({ ...time, ...day })),
      day,
    )
  })
  return points.flatMap((on, index) => (index % 2 ? [] : [[on, points[index + 1]] as ShiftPair]))
}

/**
 * The hours of a leave on each of its days: what lies in the shifts, without the noon break. The list begins with the
 * day before, whose shift may still go on when the leave begins.
 */
export function leaveHoursByDay(
  days: readonly Day[],
  start: string,
  end: string,
  leaveType: number,
  userId: string,
): LeaveInfoDetailEdit[] {
  const leave = spanOf(start, end)
  const entries = new Map<string, LeaveInfoDetailEdit>()
  for (const [on, off] of shiftPairs(days)) {
    const counted = common(leave, spanOf(on.clockInTime, off.clockInTime))
    // An end that is missing is no number and compares as false.
    if (!(counted[0] <= counted[1])) continue
    if (on.date < start.slice(0, 10) && !length(counted)) continue
    const noonBreak = on.isWork ? length(common(counted, spanOf(on.noonBreakStime, on.noonBreakEtime))) : 0
    const duration = hoursOf(length(counted) - noonBreak)
    const [stime, etime] = counted.map(time => formatDate(time))
    const entry = entries.get(on.date)
    if (entry) Object.assign(entry, { duration: roundToTenth(Number(entry.duration) + duration), etime })
    else {
      const leaveDate = on.date
      entries.set(
        leaveDate,
        new LeaveInfoDetailEdit({ duration, stime, etime, leaveDate, leaveType, userId }),
      )
    }
  }
  return [...entries.values()]
}

/**
 * The part of a span that lies outside of the work days' shifts, in milliseconds. The shift of the day before may reach
 * into it, so that day belongs to the list too.
 */
export const timeOutsideShifts = (span: Span, days: readonly Day[]) =>
  shiftPairs(days, true)
    .filter(([on]) => on.isWork)
    .reduce(
      (time, [on, off]) => time - length(common(span, spanOf(on.clockInTime, off.clockInTime))),
      length(span),
    )

/** The hours of overtime on one day, as text. */
export const overtimeHours = (
  { overtimeDate, stime, etime }: { overtimeDate: string; stime: string; etime: string },
  days: readonly Day[],
) =>
  hoursOf(timeOutsideShifts(spanOf(`${overtimeDate} ${stime}`, `${overtimeDate} ${etime}`), days)).toFixed(1)

/** Says so when hours were typed that exceed the time they stand for, on one day or in all. */
function hoursProblem(total: Hours, days: { duration: Hours; most: number }[]) {
  const all = { duration: total, most: totalHours(days.map(({ most }) => ({ duration: most }))) }
  const wrong = days.length && [...days, all].find(({ duration, most }) => Number(duration) > most)
  return wrong ? `时长不能超过${wrong.most}小时` : ''
}

interface TimedHours {
  stime: string
  etime: string
  duration: Hours
}

/** What is wrong with the hours of a leave, or of an outing, which has no days. */
export const leaveProblem = (leave: TimedHours, days: readonly TimedHours[]) =>
  hoursProblem(
    leave.duration,
    (days.length ? days : [leave].filter(({ stime, etime }) => stime && etime)).map(
      ({ duration, stime, etime }) => ({
        duration,
        most: hoursOf(length(spanOf(stime, etime))),
      }),
    ),
  )

/** What is wrong with the hours of overtime. */
export const overtimeProblem = (
  total: Hours,
  entries: readonly (TimedHours & { overtimeDate: string })[],
  days: readonly Day[],
) =>
  hoursProblem(
    total,
    entries.map(entry => ({ duration: entry.duration, most: Number(overtimeHours(entry, days)) })),
  )

/** Whether a leave takes time from the work of a day. One that ends as it begins does not. */
export const overlapsShift = (day: Day, { stime, etime }: { stime: string; etime: string }) =>
  shiftPairs([day], true).some(
    ([on, off]) =>
      on.isWork && length(common(spanOf(stime, etime), spanOf(on.clockInTime, off.clockInTime))) > 0,
  )

/**
 * Whether leave stands in the way of a new one: in the same hours, or in the work of the same day. The list begins with
 * the day before, whose shift may still go on: there, other hours are free.
 */
export const conflictsWithLeave = (
  days: readonly (Day & Pick<PersonalAttendanceRecordVo, 'leaveInfoDetailVos'>)[],
  leave: { stime: string; etime: string },
) =>
  days.some(day =>
    day.leaveInfoDetailVos.some(
      earlier =>
        length(common(spanOf(leave.stime, leave.etime), spanOf(earlier.stime, earlier.etime))) > 0 ||
        (day.date >= leave.stime.slice(0, 10) && [earlier, leave].every(each => overlapsShift(day, each))),
    ),
  )

/** Whether overtime meets an earlier one, if only where one ends and the other begins. */
export const conflictsWithOvertime = (
  days: readonly { overtimeDate: string; stime: string; etime: string }[],
  earlier: readonly { stime: string; etime: string }[],
) =>
  days.some(({ overtimeDate, stime, etime }) => {
    if (!stime || !etime) return false
    const [from, to] = spanOf(`${overtimeDate} ${stime}`, `${overtimeDate} ${etime}`)
    return earlier.some(other => moment(other.stime) <= to && from <= moment(other.etime))
  })
