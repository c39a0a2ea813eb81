import type {
  CheckinRecordDetailsHis,
  CheckinRecordDetailsVo,
  ClockInEntry,
  PersonalAttendanceRecordVo,
  ShiftVo,
} from '@/api/records/attendance'
import { formatDate } from '@/app/dates'
import { listSplit } from '@/app/shiftTimes'
import { dayAfter, hour, minute, momentOf } from './moments'

/** A clock point with what was clocked for it. */
export type ClockPoint = ClockInEntry & { record?: CheckinRecordDetailsVo }

/** The clock points of a shift that begins on this date. */
export const clockPoints = (
  shift: ShiftVo | undefined,
  date: string,
  details: readonly CheckinRecordDetailsVo[] = [],
): ClockPoint[] =>
  listSplit(shift?.shiftTimeVos ?? [], { date }).map(point => ({
    ...point,
    record: details.find(
      ({ commuteTimes, checkinType }) =>
        commuteTimes === point.serialNumber && checkinType === point.checkinType,
    ),
  }))

/** What a clock says now: the last state of its history, and the approval that made it up. */
export type CheckCardInfo = Partial<CheckinRecordDetailsHis> &
  Pick<CheckinRecordDetailsVo, 'workStatus' | 'workflowId'>

export const checkCardInfo = ({
  checkinRecordDetailsHis,
  workStatus,
  workflowId,
}: CheckinRecordDetailsVo) => ({
  ...checkinRecordDetailsHis.at(-1),
  workStatus,
  workflowId,
})

/** A clock point of a day as calendar and list show it. */
export type DayPoint = ClockInEntry & { checkCardInfo?: CheckCardInfo }

type ShiftDay = Pick<PersonalAttendanceRecordVo, 'date' | 'shiftVo' | 'checkinRecordVo'>

export const dayPoints = ({ date, shiftVo, checkinRecordVo }: ShiftDay): DayPoint[] =>
  clockPoints(shiftVo, date, checkinRecordVo?.checkinRecordDetailsVos).map(({ record, ...point }) => ({
    ...point,
    checkCardInfo: record && checkCardInfo(record),
  }))

/** Groups in the order in which their key first occurs. */
export function getTowList<Item>(list: readonly Item[], key: keyof Item): Item[][] {
  const groups = new Map<unknown, Item[]>()
  for (const item of list) groups.set(item[key], [...(groups.get(item[key]) ?? []), item])
  return [...groups.values()]
}

/** Whether half the time between two moments is over. */
export const getIsNext = (now: number, start: number, end: number) =>
  now - start >= Math.trunc((end - start) / 2)

/** The point that the next clock belongs to; nothing before the first one, when none is clocked. */
export function getClockInIndex(
  points: readonly Pick<ClockPoint, 'clockInTime' | 'record'>[],
  now: number,
): number | undefined {
  for (let index = points.length - 1; index >= 0; index--) {
    if (points[index].record) return Math.min(index + 1, points.length - 1)
    const start = momentOf(points[index].clockInTime)
    if (!(now >= start)) continue
    const next = momentOf(points[index + 1]?.clockInTime)
    return next > now && getIsNext(now, start, next) ? index + 1 : index
  }
}

/**
 * The day whose shift is clocked now. A shift that reaches past midnight stays until half the time to the first
 * point of today is over, or until noon when there is none.
 */
export function shiftDate(now: number, yesterday?: ShiftVo, today?: ShiftVo) {
  const [date, dayBefore] = [formatDate(now, 'YYYY-MM-DD'), dayAfter(now, -1)]
  const last = clockPoints(yesterday, dayBefore).findLast(({ clockInTime }) => clockInTime)
  const end = momentOf(last?.clockInTime)
  const midnight = momentOf(`${date} 00:00`)
  if (!last || end + (last.clockLastTime ?? 0) * minute < midnight) return date
  const first = clockPoints(today, date).find(({ clockInTime }) => clockInTime)
  const isOver = first ? getIsNext(now, end, momentOf(first.clockInTime)) : now >= midnight + 12 * hour
  return isOver ? date : dayBefore
}
