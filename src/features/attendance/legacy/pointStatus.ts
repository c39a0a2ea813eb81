import type { ShiftPoint } from '@/api/records/shiftPoints'
import { minute, toTimestamp } from '@/app/formatting/dateMath'

/** Status 1 (normal) has no name. */
export const statusNames: Record<number, string> = { 2: '迟到', 3: '缺卡', 4: '早退', 5: '外勤' }

export const pointType = ({ type, attendanceType }: ShiftPoint) => type ?? attendanceType

/** Status of a clock record that is made now. `metresOutside` is the distance to the permitted range. */
export function pointStatus(
  { type, workDateAll, late = 0, upMiss = 0, early = 0, leaveType }: ShiftPoint,
  metresOutside: number,
  now: number,
) {
  if (leaveType) return metresOutside > 0 ? 5 : 1
  const dueAt = toTimestamp(workDateAll)
  if (type === 1 && now >= dueAt + late * minute) return now > dueAt + upMiss * minute ? 3 : 2
  if (type === 2) return now <= dueAt - early * minute ? 4 : 1
  return metresOutside > 0 ? 5 : 1
}
