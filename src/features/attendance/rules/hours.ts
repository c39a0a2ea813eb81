import type { PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { hour, toTimestamp } from '@/app/formatting/dateMath'
import { groupsBy } from './points'

/** Milliseconds that two spans have in common; 0 as well when an end is missing. */
const overlap = (one: readonly number[], other: readonly number[]) =>
  Math.max(0, Math.min(one[1], other[1]) - Math.max(one[0], other[0]) || 0)

/** The hours between the clocks of each pair, without the part of the noon break that also lies in the shift. */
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
  const pairs = groupsBy(clocks, 'commuteTimes').filter(pair => pair.length > 1)
  const worked = pairs.map(([on, off]) => {
    const [from, to] = [on, off].map(clock => toTimestamp(clock.checkinTime))
    const [dueFrom, dueTo] = [on, off].map(clock => toTimestamp(clock.punchingTimeRequirements))
    return to - from - overlap([Math.max(from, dueFrom), Math.min(to, dueTo)], noonBreak)
  })
  return worked.reduce((sum, time) => sum + time, 0) / hour
}
