import type { AttendanceStatistics, PersonalAttendanceRecordVo } from '../../src/api/records/attendance'
import { hour, minute, momentOf } from '../../src/features/attendance/rules/moments'
import { overlap, workHours } from '../../src/features/attendance/rules/hours'
import { clockPoints, dayPoints, getTowList } from '../../src/features/attendance/rules/points'
import { clockInItemTransform, status, statusList } from '../../src/features/attendance/rules/status'

const missingCard = statusList.find(({ label }) => label === '缺卡')!.value

/** Minutes of overtime, as far as they lie in the given time. On a work day the shift's own hours are none. */
function overtimeIn(
  { date, shiftType, shiftVo, overtimeRecordDetailVos }: PersonalAttendanceRecordVo,
  time: readonly [from: number, to: number],
  exchangeMethod?: number,
) {
  const pairs = shiftType === 1 ? getTowList(clockPoints(shiftVo, date), 'serialNumber') : []
  const worked = overtimeRecordDetailVos
    .filter(overtime => !exchangeMethod || overtime.exchangeMethod === exchangeMethod)
    .map(({ stime, etime }) => {
      const counted = [Math.max(momentOf(stime), time[0]), Math.min(momentOf(etime), time[1])]
      const inShift = pairs.map(pair =>
        overlap(
          counted,
          pair.map(({ clockInTime }) => momentOf(clockInTime)),
        ),
      )
      return Math.max(0, counted[1] - counted[0]) - sum(inShift)
    })
  return sum(worked) / minute
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** What the days of a month come to, from the first day of work up to now. */
export function monthSums(
  month: PersonalAttendanceRecordVo[],
  now: number,
): Omit<AttendanceStatistics, 'personalAttendanceRecordVos'> {
  const days = month
    .map(day => clockInItemTransform(day, now))
    .filter(({ date, isHire }) => isHire && momentOf(`${date} 00:00`) <= now)
  const clocksOf = (day: PersonalAttendanceRecordVo) => day.checkinRecordVo?.checkinRecordDetailsVos ?? []
  const clocks = days.flatMap(clocksOf)
  const hours = days.map(workHours).filter(worked => worked > 0)
  const missing = days
    .filter(({ shiftType }) => shiftType === 1)
    .flatMap(day =>
      dayPoints(day).filter(
        ({ checkCardInfo, clockInTime }) =>
          momentOf(clockInTime) <= now && status(day, checkCardInfo, clockInTime, now).value === missingCard,
      ),
    )
  /** From the day's first clock to its last. */
  const present = (day: PersonalAttendanceRecordVo) => {
    const times = clocksOf(day).map(({ checkinTime }) => momentOf(checkinTime))
    return [Math.min(...times), Math.max(...times)] as const
  }
  return {
    attendanceDays: days.filter(day => clocksOf(day).length).length,
    absenteeismCount: days.filter(({ isAbsence }) => isAbsence).length,
    restDays: days.filter(({ shiftType }) => shiftType === 2).length,
    missingCardCount: missing.length,
    lateCount: clocks.filter(({ checkinStatus }) => checkinStatus === 2).length,
    earlyLeaveCount: clocks.filter(({ checkinStatus }) => checkinStatus === 3).length,
    fieldWorkCount: clocks.filter(({ locationStatus }) => locationStatus === 2).length,
    averageWorkMinutes: hours.length ? Math.round((sum(hours) * hour) / minute / hours.length) : 0,
    overtimeApplyDuration: sum(days.map(day => overtimeIn(day, [-Infinity, Infinity]))),
    actualOvertimeDuration: sum(days.map(day => overtimeIn(day, present(day)))),
    actualOvertimePayDuration: sum(days.map(day => overtimeIn(day, present(day), 2))),
  }
}
