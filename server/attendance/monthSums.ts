import type { AttendanceStatistics, PersonalAttendanceRecordVo } from '../../src/api/records/attendance'
import { addDays, hour, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { timeOutsideShifts } from '../../src/components/approvals/rules/hours'
import { workedHours } from '../../src/features/attendance/rules/hours'
import {
  dayWithFlags,
  early,
  late,
  missing,
  outOfRange,
  type AttendanceStatus,
} from '../../src/features/attendance/rules/status'

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** Returns the times of a day's first and last clock-in or clock-out. */
function presence({ checkinRecordVo }: PersonalAttendanceRecordVo) {
  const times = (checkinRecordVo?.checkinRecordDetailsVos ?? []).map(({ checkinTime }) =>
    toTimestamp(checkinTime),
  )
  return [Math.min(...times), Math.max(...times)]
}

/** Returns the minutes of a day's overtime: requested, worked, and paid. */
function overtimeOf(day: PersonalAttendanceRecordVo, before: PersonalAttendanceRecordVo) {
  // Overtime after midnight may belong to the shift of the day before.
  const days = [before, day]
  return day.overtimeRecordDetailVos.map(({ stime, etime, exchangeMethod }) => {
    const [from, to] = [stime, etime].map(toTimestamp)
    const worked = days
      .map(presence)
      .map(([came, left]) => timeOutsideShifts([Math.max(from, came), Math.min(to, left)], days))
    const actual = sum(worked) / minute
    return {
      requested: timeOutsideShifts([from, to], days) / minute,
      actual,
      paid: exchangeMethod === 2 ? actual : 0,
    }
  })
}

/**
 * Returns the totals of a month, from the first day of work until now. `before` is the last day of the month before.
 */
export function monthSums(
  month: PersonalAttendanceRecordVo[],
  before: PersonalAttendanceRecordVo,
  now: number,
): Omit<AttendanceStatistics, 'personalAttendanceRecordVos'> {
  const days = month
    .map(day => dayWithFlags(day, now))
    .filter(({ date, isHired }) => isHired && toTimestamp(`${date} 00:00`) <= now)
  const states = days
    .filter(({ isCounted }) => isCounted)
    .flatMap(({ points }) => points.flatMap(point => point.states))
  const count = (state: AttendanceStatus) => states.filter(each => each === state).length
  const hours = days.map(workedHours).filter(worked => worked > 0)
  const dayBefore = (day: string) => [before, ...month].find(({ date }) => date === addDays(day, -1))!
  const overtime = days.flatMap(day => overtimeOf(day, dayBefore(day.date)))
  return {
    attendanceDays: days.filter(({ checkinRecordVo }) => checkinRecordVo?.checkinRecordDetailsVos.length)
      .length,
    absenteeismCount: days.filter(({ isAbsent }) => isAbsent).length,
    restDays: days.filter(({ shiftType }) => shiftType === 2).length,
    missingCardCount: count(missing),
    lateCount: count(late),
    earlyLeaveCount: count(early),
    fieldWorkCount: count(outOfRange),
    averageWorkMinutes: hours.length ? Math.round((sum(hours) * hour) / minute / hours.length) : 0,
    overtimeApplyDuration: sum(overtime.map(({ requested }) => requested)),
    actualOvertimeDuration: sum(overtime.map(({ actual }) => actual)),
    actualOvertimePayDuration: sum(overtime.map(({ paid }) => paid)),
  }
}
