import type {
  CheckinState,
  ClockInEntry,
  DayType,
  PersonalAttendanceRecordVo,
  ShiftVo,
} from '@/api/records/attendance'
import { minute, toTimestamp } from '@/app/formatting/dateMath'
import type { DayPoint } from './points'

/** The type of a day, and of its shift. */
export interface ShiftKind {
  dayType?: DayType
  shiftType?: ShiftVo['shiftType']
}

export const toShiftKind = (day: Pick<PersonalAttendanceRecordVo, 'shiftType' | 'shiftVo'>): ShiftKind => ({
  dayType: day.shiftType,
  shiftType: day.shiftVo?.shiftType,
})

/** On days off and in shifts without fixed hours, nobody is late or early. */
export const hasFixedHours = ({ dayType, shiftType }: ShiftKind) => dayType === 1 && shiftType !== 3

/** "上班打卡 09:00" */
export const titleOf = ({ checkinType, time }: Pick<ClockInEntry, 'checkinType' | 'time'>) =>
  `${checkinType === 1 ? '上班打卡' : '下班打卡'} ${time}`.trim()

/** Returns why the user can't clock in or out now. Seconds are ignored. */
export function clockTimeProblem(point: DayPoint, { shiftType }: ShiftKind, now: number) {
  const { checkinType, time, earliestClockingTime = 0, clockLastTime = 0 } = point
  const due = toTimestamp(point.clockInTime)
  const clock = Math.floor(now / minute) * minute
  const isOnDuty = checkinType === 1
  if (shiftType === 3) return clock < due ? `自由班制${isOnDuty ? '上班' : '下班'}打卡不能早于${time}` : ''
  if (
    isOnDuty &&
    earliestClockingTime &&
    clock < toTimestamp(point.earliestDueAt) - earliestClockingTime * minute
  )
    return '打卡时间早于规定时间'
  if (!isOnDuty && clockLastTime && clock > toTimestamp(point.latestDueAt) + clockLastTime * minute)
    return '打卡时间晚于规定时间'
  return ''
}

/**
 * Returns the text of the confirmation. Unlike the stored status, it only warns of being late or early beyond the
 * company's tolerance.
 */
export function confirmText(point: DayPoint, kind: ShiftKind, isOutside: boolean, now: number) {
  // The camera opens after the confirmation.
  return mainText(point, kind, isOutside, now) + (isOutside ? '\n确认后需要拍照' : '')
}

function mainText(point: DayPoint, kind: ShiftKind, isOutside: boolean, now: number) {
  if (point.clock) return '您已经打卡，确认更新打卡吗？'
  const { checkinType, lateArrivalTime = 0, earlyLeaveTime = 0 } = point
  const due = toTimestamp(point.clockInTime)
  const isLateOrEarly =
    hasFixedHours(kind) &&
    !point.leave &&
    (checkinType === 1 ? now > due + lateArrivalTime * minute : now < due - earlyLeaveTime * minute)
  const warnings = [
    isLateOrEarly && (checkinType === 1 ? '迟到打卡' : '早退打卡'),
    isOutside && '不在打卡范围内是否确认打卡？',
  ].filter(Boolean)
  return warnings.join('，且') || titleOf(point)
}

/** Returns the status to store. Users who clock in exactly at the start of the shift are already late, by 1 minute. */
export function toCheckinStatus(
  { checkinType, clockInTime }: Pick<ClockInEntry, 'checkinType' | 'clockInTime'>,
  kind: ShiftKind,
  now: number,
): { checkinStatus: CheckinState['checkinStatus']; lateArrivalTime?: number; earlyLeaveTime?: number } {
  const due = toTimestamp(clockInTime)
  const minutes = Math.max(1, Math.floor(Math.abs(now - due) / minute))
  if (hasFixedHours(kind) && checkinType === 1 && now >= due)
    return { checkinStatus: 2, lateArrivalTime: minutes }
  if (hasFixedHours(kind) && checkinType === 2 && now < due)
    return { checkinStatus: 3, earlyLeaveTime: minutes }
  return { checkinStatus: 1 }
}
