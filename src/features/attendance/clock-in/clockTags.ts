import type { PersonalAttendanceRecordVo } from '@/api/records/attendance'
import type { ShiftKind } from '../rules/clocking'
import { momentOf } from '../rules/moments'
import type { ClockPoint } from '../rules/points'
import { isLeaveFn } from '../rules/status'

const green = '#19be6b'
const orange = '#f90'
const statuses = [
  { label: '正常', color: green },
  { label: '迟到', color: orange },
  { label: '早退', color: orange },
]

/** How the card of a clock point stands: its tags, whether it was missed, and whether it lies in a leave. */
export function cardState(
  point: ClockPoint,
  next: ClockPoint | undefined,
  { dayType, shiftType }: ShiftKind,
  day: Pick<PersonalAttendanceRecordVo, 'leaveInfoDetailVos'> | undefined,
  now: number,
) {
  const { record } = point
  const due = momentOf(point.clockInTime)
  const following = momentOf(next?.clockInTime)
  const isOnLeave = isLeaveFn(point.clockInTime, day?.leaveInfoDetailVos ?? [])
  const isPast = now > (following || due)
  const isMissed = dayType === 1 && !record && now >= due && (isPast || !!next?.record)
  const isMadeUp = !!record?.workflowId && record.cardPunchingMethod === 2

  function tag() {
    if (dayType !== 1) return { label: '休', color: green }
    if (isMadeUp) return { label: '补卡', color: orange }
    if (record) return shiftType === 3 ? undefined : statuses[record.checkinStatus - 1]
    if (isOnLeave) return { label: '请假', color: green }
    if (isMissed) return { label: '缺卡', color: orange }
    // An end that is not clocked yet is never late.
    const isLate = point.checkinType === 1 && shiftType !== 3 && now >= due && now < following
    return isLate ? statuses[1] : undefined
  }
  return { tag: tag(), isOnLeave, isMissed: isMissed && !isOnLeave, isMadeUp }
}
