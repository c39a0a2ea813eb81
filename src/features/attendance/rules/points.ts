import type {
  CheckinRecordDetailsHis,
  CheckinRecordDetailsVo,
  ClockInEntry,
  DayType,
  LeaveSpan,
  PersonalAttendanceRecordVo,
  ShiftVo,
  Span,
} from '@/api/records/attendance'
import { formatDate } from '@/app/formatting/dates'
import { addDays, hour, minute, toTimestamp } from '@/app/formatting/dateMath'
import { clockPointsOf } from '@/app/formatting/shiftTimes'

/** The clock points of a shift that begins on this date. */
export const clockPoints = (shift: ShiftVo | undefined, date: string): ClockInEntry[] =>
  clockPointsOf(shift?.shiftTimeVos ?? [], { date })

/** A clock with the last state of its history. */
type Clock = CheckinRecordDetailsVo & Partial<CheckinRecordDetailsHis>

/** A clock point of someone's day with all that is known of it. */
export type DayPoint = ClockInEntry & {
  /** From when on its clock counts: the begin of a shift comes forward with the overtime before it. */
  earliestDueAt: string
  /** When its clock is due at last: the end of a shift moves on with the overtime that follows. */
  latestDueAt: string
  clock?: Clock
  leave?: LeaveSpan
  outing?: Span
  /** The makeup card that the user has asked for, while it waits and once it has passed. */
  makeupApprovalId?: string
}

/** When work begins or ends at a clock point, with the overtime around it. */
export const dueAt = ({ checkinType, earliestDueAt, latestDueAt }: DayPoint) =>
  checkinType === 1 ? earliestDueAt : latestDueAt

/** The first of the spans that frees from the work which begins or ends at a clock point. */
const spanAt = <Found extends Span>(spans: readonly Found[], { checkinType, clockInTime }: ClockInEntry) =>
  spans.find(({ stime, etime }) => {
    const [from, time, to] = [stime, clockInTime, etime].map(toTimestamp)
    return checkinType === 1 ? from <= time && time < to : from < time && time <= to
  })

export function dayPoints(day: PersonalAttendanceRecordVo): DayPoint[] {
  const points = clockPoints(day.shiftVo, day.date)
  const first = points.find(({ clockInTime }) => clockInTime)
  const last = points.findLast(({ clockInTime }) => clockInTime)
  return points.map(point => {
    const isOf = (other: Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'>) =>
      other.commuteTimes === point.serialNumber && other.checkinType === point.checkinType
    const record = day.checkinRecordVo?.checkinRecordDetailsVos.find(isOf)
    return {
      ...point,
      earliestDueAt: (point === first && day.overtimeBegin) || point.clockInTime,
      latestDueAt: (point === last && day.overtimeEnd) || point.clockInTime,
      clock: record && { ...record, ...record.checkinRecordDetailsHis.at(-1) },
      leave: spanAt(day.leaveInfoDetailVos, point),
      outing: spanAt(day.outingRecordList, point),
      makeupApprovalId: record?.workflowId ?? day.makeupCards?.find(isOf)?.workflowId,
    }
  })
}

/** Groups in the order in which their key first occurs. */
export function groupsBy<Item>(list: readonly Item[], key: keyof Item): Item[][] {
  const groups = new Map<unknown, Item[]>()
  for (const item of list) groups.set(item[key], [...(groups.get(item[key]) ?? []), item])
  return [...groups.values()]
}

/** Whether half the time between two moments is over. */
const isHalfOver = (now: number, start: number, end: number) => now - start >= Math.trunc((end - start) / 2)

/**
 * The point that the next clock belongs to; nothing before the first one, when none is clocked. Whoever is on
 * leave at a point clocks it afterwards. On days off people come at any hour, and clock one point after the other.
 */
export function nextClockIndex(
  points: readonly Pick<DayPoint, 'clockInTime' | 'clock' | 'leave'>[],
  now: number,
  dayType: DayType | undefined,
): number | undefined {
  const isOff = dayType !== 1 || points.every(({ leave }) => leave)
  if (isOff && points.length)
    return Math.min(points.findLastIndex(({ clock }) => clock) + 1, points.length - 1)
  for (let index = points.length - 1; index >= 0; index--) {
    const { clock, clockInTime, leave } = points[index]
    if (clock) return Math.min(index + 1, points.length - 1)
    const start = toTimestamp(leave?.etime ?? clockInTime)
    if (!(now >= start)) continue
    const next = toTimestamp(points[index + 1]?.clockInTime)
    return next > now && isHalfOver(now, start, next) ? index + 1 : index
  }
}

/** Until when overtime goes on after a shift. What begins after half the time to the next shift belongs to that. */
export function overtimeEnd(shift: ShiftVo, date: string, overtime: readonly Span[]) {
  const next = toTimestamp(clockPoints(shift, addDays(date, 1))[0]?.clockInTime)
  const shiftEnd = clockPoints(shift, date).findLast(({ clockInTime }) => clockInTime)?.clockInTime
  const end = overtime
    .toSorted((one, other) => one.stime.localeCompare(other.stime))
    .reduce(
      (end, { stime, etime }) =>
        toTimestamp(etime) > toTimestamp(end) && !isHalfOver(toTimestamp(stime), toTimestamp(end), next)
          ? etime
          : end,
      shiftEnd,
    )
  return end === shiftEnd ? undefined : end
}

/** From when on overtime goes before a shift: what belongs to the shift of the day before does not count. */
export function overtimeBegin(shift: ShiftVo, date: string, overtime: readonly Span[]) {
  const before = addDays(date, -1)
  const end =
    overtimeEnd(shift, before, overtime) ??
    clockPoints(shift, before).findLast(({ clockInTime }) => clockInTime)?.clockInTime
  const begin = toTimestamp(clockPoints(shift, date)[0]?.clockInTime)
  return overtime
    .map(({ stime }) => stime)
    .filter(stime => toTimestamp(stime) < begin && isHalfOver(toTimestamp(stime), toTimestamp(end), begin))
    .sort()[0]
}

/**
 * The day whose shift is clocked now. A shift stays until half the time from its end, or that of the overtime after
 * it, to the begin of today's is over, and until noon when there is none.
 */
export function currentShiftDate(
  now: number,
  yesterday: PersonalAttendanceRecordVo | undefined,
  today: PersonalAttendanceRecordVo | undefined,
) {
  const date = formatDate(now, 'YYYY-MM-DD')
  const last = yesterday && dayPoints(yesterday).findLast(({ clockInTime }) => clockInTime)
  if (!last) return date
  const end = toTimestamp(last.latestDueAt)
  const midnight = toTimestamp(`${date} 00:00`)
  if (last.clockLastTime && end + last.clockLastTime * minute < midnight) return date
  const first = today && dayPoints(today).find(({ clockInTime }) => clockInTime)
  const isOver = first ? isHalfOver(now, end, toTimestamp(first.earliestDueAt)) : now >= midnight + 12 * hour
  return isOver ? date : yesterday.date
}
