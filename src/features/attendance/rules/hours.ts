import type { PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { hour, toTimestamp } from '@/app/formatting/dateMath'
import { groupBy } from './points'

/** Returns the time in ms that is part of both periods, or 0 if an end is missing. */
const overlap = (one: readonly number[], other: readonly number[]) =>
  Math.max(0, Math.min(one[1], other[1]) - Math.max(one[0], other[0]) || 0)

/** Hours between clock-in and clock-out. The noon break is deducted, as far as it is part of the shift. */
export function workedHours({
  date,
  shiftVo,
  checkinRecordVo,
}: Pick<PersonalAttendanceRecordVo, 'date' | 'shiftVo' | 'checkinRecordVo'>) {
  const clocks = (checkinRecordVo?.checkinRecordDetailsVos ?? []).map(detail => ({
    ...detail,
    ...detail.checkinRecordDetailsHis.at(-1),
  }))
  const { noonBreakStime, noonBreakEtime } = shiftVo ?? {}
  const noonBreak = [noonBreakStime, noonBreakEtime].map(time => toTimestamp(time && `${date} ${time}`))
  const pairs = groupBy(clocks, 'commuteTimes').filter(pair => pair.length > 1)
  const durations = pairs.map(([on, off]) => {
    const [from, to] = [on, off].map(clock => toTimestamp(clock.checkinTime))
    const [dueFrom, dueTo] = [on, off].map(clock => toTimestamp(clock.punchingTimeRequirements))
    return to - from - overlap([Math.max(from, dueFrom), Math.min(to, dueTo)], noonBreak)
  })
  return durations.reduce((sum, time) => sum + time, 0) / hour
}
