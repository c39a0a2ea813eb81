import type { CheckinRecordDetailsVo, PersonalAttendanceRecordVo } from '@/api/records/attendance'
import { hour, momentOf } from './moments'
import { checkCardInfo, getTowList } from './points'

/** Milliseconds that two spans have in common; 0 as well when an end is missing. */
export const overlap = (one: readonly number[], other: readonly number[]) =>
  Math.max(0, Math.min(one[1], other[1]) - Math.max(one[0], other[0]) || 0)

/** The hours between the clocks of each pair. The noon break is off when the shift, not the clocks, goes over it. */
export function workHours({
  date,
  shiftVo,
  checkinRecordVo,
}: Pick<PersonalAttendanceRecordVo, 'date' | 'shiftVo' | 'checkinRecordVo'>) {
  const details: CheckinRecordDetailsVo[] = checkinRecordVo?.checkinRecordDetailsVos ?? []
  const { noonBreakStime, noonBreakEtime } = shiftVo ?? {}
  const noonBreak = [noonBreakStime, noonBreakEtime].map(time => momentOf(time && `${date} ${time}`))
  const pairs = getTowList(details.map(checkCardInfo), 'commuteTimes').filter(pair => pair.length > 1)
  const worked = pairs.map(([on, off]) => {
    const required = [on, off].map(clock => momentOf(clock.punchingTimeRequirements))
    return momentOf(off.checkinTime) - momentOf(on.checkinTime) - overlap(required, noonBreak)
  })
  return worked.reduce((sum, time) => sum + time, 0) / hour
}
