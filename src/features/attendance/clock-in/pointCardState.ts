import { toTimestamp } from '@/app/formatting/dateMath'
import { isMissing, late, madeUp, normal, onLeave, outOfRange, type DayWithFlags } from '../rules/status'

const green = '#19be6b'
const orange = '#f90'

/** Returns the tag for a time to clock in or out, and whether to offer a correction. */
export function pointCardState(
  { points, shiftType: dayType, shiftVo }: DayWithFlags,
  index: number,
  now: number,
) {
  const { clock, makeupApprovalId, checkinType, clockInTime, states } = points[index]
  const next = points.at(index + 1)
  const isFree = shiftVo?.shiftType === 3
  /** Until work ends, a missing clock-in is shown as late, since the user can still clock in. */
  const canStillClockIn = !clock && checkinType === 1 && !next?.clock && now < toTimestamp(next?.clockInTime)
  const isMissed = dayType === 1 && isMissing(states[0]) && !canStillClockIn

  function tag() {
    if (dayType !== 1) return { label: '休', color: green }
    if (isMissed) return { label: '缺卡', color: orange }
    const isLate = canStillClockIn && !states.includes(onLeave) && now >= toTimestamp(clockInTime)
    const state = isLate ? late : clock ? (states.find(state => state !== outOfRange) ?? normal) : states[0]
    if (!state || (isFree && ![onLeave, madeUp].some(known => known === state))) return undefined
    return { label: state.label, color: [normal, onLeave].some(known => known === state) ? green : orange }
  }
  return { tag: tag(), isMissed: isMissed && !makeupApprovalId }
}
