import type { PersonalAttendanceRecordVo, ShiftPair } from '@/api/records/attendance'
import { formatDate, timeToDate } from '@/app/formatting/dates'
import { clockPointsOf } from '@/app/formatting/shiftTimes'
import { roundToTenth } from '@/app/formatting/values'
import { LeaveInfoDetailEdit, type Hours } from './records'

type Day = Pick<PersonalAttendanceRecordVo, 'date' | 'shiftType' | 'shiftVo'>

/** Timestamps in ms. */
type Span = [from: number, to: number]

const timestampOf = (text: string) => timeToDate(text)?.getTime() ?? NaN
const spanOf = (from: string, to: string): Span => [timestampOf(from), timestampOf(to)]
const overlapOf = (one: Span, other: Span): Span => [Math.max(one[0], other[0]), Math.min(one[1], other[1])]
/** In ms. 0 if one end is missing. */
const lengthOf = ([from, to]: Span) => Math.max(0, to - from || 0)

export const totalHours = (days: readonly { duration: number | string }[]) =>
  roundToTenth(days.reduce((sum, { duration }) => sum + (Number(duration) || 0), 0))
const hoursOf = (milliseconds: number) => roundToTenth(milliseconds / 3600_000)

export const isInDateRange = (start: string, end: string, time: string) =>
  timestampOf(start) <= timestampOf(time) && timestampOf(time) <= timestampOf(end)

/** Returns the clock-in and clock-out pairs of the days. Without `allShifts`, only those of fixed shifts. */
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
 * Returns the hours of a leave for each day: the time within shifts, without the noon break. `days` begins with the
 * day before the leave, whose night shift may overlap it.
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
    const counted = overlapOf(leave, spanOf(on.clockInTime, off.clockInTime))
    // A missing end is `NaN`, so the comparison is false.
    if (!(counted[0] <= counted[1])) continue
    if (on.date < start.slice(0, 10) && !lengthOf(counted)) continue
    const noonBreak = on.isWork
      ? lengthOf(overlapOf(counted, spanOf(on.noonBreakStime, on.noonBreakEtime)))
      : 0
    const duration = hoursOf(lengthOf(counted) - noonBreak)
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
 * Returns how much of a span is outside the shifts of work days, in ms. `days` has to include the day before, whose
 * night shift may overlap the span.
 */
export const timeOutsideShifts = (span: Span, days: readonly Day[]) =>
  shiftPairs(days, true)
    .filter(([on]) => on.isWork)
    .reduce(
      (time, [on, off]) => time - lengthOf(overlapOf(span, spanOf(on.clockInTime, off.clockInTime))),
      lengthOf(span),
    )

/** Hours of overtime on one day, with one decimal. */
export const overtimeHours = (
  { overtimeDate, stime, etime }: { overtimeDate: string; stime: string; etime: string },
  days: readonly Day[],
) =>
  hoursOf(timeOutsideShifts(spanOf(`${overtimeDate} ${stime}`, `${overtimeDate} ${etime}`), days)).toFixed(1)

/** Returns an error message if the hours exceed `maxHours`, for one day or in total. */
function hoursProblem(total: Hours, days: { duration: Hours; maxHours: number }[]) {
  const all = { duration: total, maxHours: totalHours(days.map(({ maxHours }) => ({ duration: maxHours }))) }
  const wrong = days.length && [...days, all].find(({ duration, maxHours }) => Number(duration) > maxHours)
  return wrong ? `时长不能超过${wrong.maxHours}小时` : ''
}

interface TimedHours {
  stime: string
  etime: string
  duration: Hours
}

/** Returns an error message for more hours than fit between start and end, in total or on one of the `days`. */
export const leaveProblem = (leave: TimedHours, days: readonly TimedHours[]) =>
  hoursProblem(
    leave.duration,
    (days.length ? days : [leave].filter(({ stime, etime }) => stime && etime)).map(
      ({ duration, stime, etime }) => ({
        duration,
        maxHours: hoursOf(lengthOf(spanOf(stime, etime))),
      }),
    ),
  )

export const overtimeProblem = (
  total: Hours,
  entries: readonly (TimedHours & { overtimeDate: string })[],
  days: readonly Day[],
) =>
  hoursProblem(
    total,
    entries.map(entry => ({ duration: entry.duration, maxHours: Number(overtimeHours(entry, days)) })),
  )

/** Whether a leave overlaps a work shift of the day. Ending when the shift begins is no overlap. */
export const overlapsShift = (day: Day, { stime, etime }: { stime: string; etime: string }) =>
  shiftPairs([day], true).some(
    ([on, off]) =>
      on.isWork && lengthOf(overlapOf(spanOf(stime, etime), spanOf(on.clockInTime, off.clockInTime))) > 0,
  )

/**
 * Whether existing leave overlaps a new one, or both take work time of the same day. `days` begins with the day
 * before, whose night shift may overlap the new leave. On that day, only overlapping times conflict.
 */
export const conflictsWithLeave = (
  days: readonly (Day & Pick<PersonalAttendanceRecordVo, 'leaveInfoDetailVos'>)[],
  leave: { stime: string; etime: string },
) =>
  days.some(day =>
    day.leaveInfoDetailVos.some(
      earlier =>
        lengthOf(overlapOf(spanOf(leave.stime, leave.etime), spanOf(earlier.stime, earlier.etime))) > 0 ||
        (day.date >= leave.stime.slice(0, 10) && [earlier, leave].every(each => overlapsShift(day, each))),
    ),
  )

/** Whether overtime overlaps existing overtime. Touching ends count as an overlap. */
export const conflictsWithOvertime = (
  days: readonly { overtimeDate: string; stime: string; etime: string }[],
  earlier: readonly { stime: string; etime: string }[],
) =>
  days.some(({ overtimeDate, stime, etime }) => {
    if (!stime || !etime) return false
    const [from, to] = spanOf(`${overtimeDate} ${stime}`, `${overtimeDate} ${etime}`)
    return earlier.some(other => timestampOf(other.stime) <= to && from <= timestampOf(other.etime))
  })
