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

/** Returns the times to clock in and out in a shift that starts on this date. */
export const clockPoints = (shift: ShiftVo | undefined, date: string): ClockInEntry[] =>
  clockPointsOf(shift?.shiftTimeVos ?? [], { date })

/** A clock record with the last state from its history. */
type Clock = CheckinRecordDetailsVo & Partial<CheckinRecordDetailsHis>

/** A time at which a user has to clock in or out, with the clock record and absences. */
export type DayPoint = ClockInEntry & {
  /** The due time, or for the first point the start of the overtime before it. */
  earliestDueAt: string
  /** The due time, or for the last point the end of the overtime after it. */
  latestDueAt: string
  clock?: Clock
  leave?: LeaveSpan
  outing?: Span
  /** Pending or granted approval to correct a missed clock record. */
  makeupApprovalId?: string
}

/** When to clock in or out, including overtime. */
export const dueAt = ({ checkinType, earliestDueAt, latestDueAt }: DayPoint) =>
  checkinType === 1 ? earliestDueAt : latestDueAt

/** Returns the first leave or outing at the time of a clock-in or clock-out. */
const findSpan = <Found extends Span>(spans: readonly Found[], { checkinType, clockInTime }: ClockInEntry) =>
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
      leave: findSpan(day.leaveInfoDetailVos, point),
      outing: findSpan(day.outingRecordList, point),
      makeupApprovalId: record?.workflowId ?? day.makeupCards?.find(isOf)?.workflowId,
    }
  })
}

/** Keeps the order in which the keys first occur. */
export function groupBy<Item>(list: readonly Item[], key: keyof Item): Item[][] {
  const groups = new Map<unknown, Item[]>()
  for (const item of list) groups.set(item[key], [...(groups.get(item[key]) ?? []), item])
  return [...groups.values()]
}

const isSecondHalf = (now: number, start: number, end: number) => now - start >= Math.trunc((end - start) / 2)

/**
 * Returns the index of the next time to clock in or out, or nothing before the start of work. A missed clock-in stays
 * next until half the time to the clock-out has passed. On days off, it is the one after the last clock record.
 */
export function nextClockIndex(
  points: readonly Pick<DayPoint, 'clockInTime' | 'clock' | 'leave'>[],
  now: number,
  dayType: DayType | undefined,
): number | undefined {
  const isDayOff = dayType !== 1 || points.every(({ leave }) => leave)
  if (isDayOff && points.length)
    return Math.min(points.findLastIndex(({ clock }) => clock) + 1, points.length - 1)
  for (let index = points.length - 1; index >= 0; index--) {
    const { clock, clockInTime, leave } = points[index]
    if (clock) return Math.min(index + 1, points.length - 1)
    const start = toTimestamp(leave?.etime ?? clockInTime)
    if (!(now >= start)) continue
    const next = toTimestamp(points[index + 1]?.clockInTime)
    return next > now && isSecondHalf(now, start, next) ? index + 1 : index
  }
}

/**
 * End of the overtime after a shift. Overtime that starts in the second half of the break before the next shift
 * belongs to the next shift.
 */
export function overtimeEnd(shift: ShiftVo, date: string, overtime: readonly Span[]) {
  const next = toTimestamp(clockPoints(shift, addDays(date, 1))[0]?.clockInTime)
  const shiftEnd = clockPoints(shift, date).findLast(({ clockInTime }) => clockInTime)?.clockInTime
  const end = overtime
    .toSorted((one, other) => one.stime.localeCompare(other.stime))
    .reduce(
      (end, { stime, etime }) =>
        toTimestamp(etime) > toTimestamp(end) && !isSecondHalf(toTimestamp(stime), toTimestamp(end), next)
          ? etime
          : end,
      shiftEnd,
    )
  return end === shiftEnd ? undefined : end
}

/** Start of the overtime before a shift, without overtime that belongs to the previous shift. */
export function overtimeBegin(shift: ShiftVo, date: string, overtime: readonly Span[]) {
  const previousDate = addDays(date, -1)
  const end =
    overtimeEnd(shift, previousDate, overtime) ??
    clockPoints(shift, previousDate).findLast(({ clockInTime }) => clockInTime)?.clockInTime
  const begin = toTimestamp(clockPoints(shift, date)[0]?.clockInTime)
  return overtime
    .map(({ stime }) => stime)
    .filter(stime => toTimestamp(stime) < begin && isSecondHalf(toTimestamp(stime), toTimestamp(end), begin))
    .sort()[0]
}

/**
 * Date of the shift in which users clock in or out now. Yesterday's shift, with its overtime, ends halfway to the
 * start of today's, or at noon if there is none today. If users have to clock out before midnight, it ends at
 * midnight.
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
  const isOver = first
    ? isSecondHalf(now, end, toTimestamp(first.earliestDueAt))
    : now >= midnight + 12 * hour
  return isOver ? date : yesterday.date
}
