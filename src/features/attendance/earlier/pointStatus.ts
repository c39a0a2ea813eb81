import type { ShiftPoint } from '@/api/records/shiftPoints'
import { minute, toTimestamp } from '@/app/formatting/dateMath'

/** 1 normal, 2 late, 3 missing, 4 early, 5 outside of the range. */
export const statusNames: Record<number, string> = { 2: '迟到', 3: '缺卡', 4: '早退', 5: '外勤' }

export const typeOf = ({ type, attendanceType }: ShiftPoint) => type ?? attendanceType

/** How a clock would stand now; `mLen` are the metres by which the phone is too far away. */
export function pointStatus(
  { type, workDateAll, late = 0, upMiss = 0, early = 0, leaveType }: ShiftPoint,
  mLen: number,
  now: number,
) {
  if (leaveType) return mLen > 0 ? 5 : 1
  const due = toTimestamp(workDateAll)
  if (type === 1 && now >= due + late * minute) return now > due + upMiss * minute ? 3 : 2
  if (type === 2) return now <= due - early * minute ? 4 : 1
  return mLen > 0 ? 5 : 1
}
