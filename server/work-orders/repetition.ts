import type { Repetition } from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'

/** When a work order has to be done, and how it repeats. */
export interface Schedule extends Repetition {
  /** 1: has a time limit, 2: has none. */
  hasLimit: 1 | 2
  startTime: string
  endTime: string
  /** 1: once, 2: repeating. */
  isRepetition: 1 | 2
  /** 1 (Monday) to 7 (Sunday). */
  skipDayOfWeek: number[]
}

export interface OccurrenceTime {
  /** The first day, such as "2025-03-05". */
  day: string
  startTime: string
  endTime: string
}

export const midnightAfter = (day: Date, days = 1) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + days)

/** Months without this day use their last day. */
function dayOfMonth(year: number, month: number, date: number) {
  const last = new Date(year, month + 1, 0)
  return date > last.getDate() ? last : new Date(year, month, date)
}

/** Undefined if no occurrence begins on this day. */
function firstAndLastDay(order: Schedule, day: Date): [Date, Date] | undefined {
  const weekday = day.getDay() || 7
  if (order.timeType === 1) return order.skipDayOfWeek.includes(weekday) ? undefined : [day, day]
  if (order.timeType === 2) {
    if (weekday !== order.repetitionStartWeekday) return
    const length = (Number(order.repetitionEndWeekday || weekday) - weekday + 7) % 7
    return [day, midnightAfter(day, length)]
  }
  const [year, month] = [day.getFullYear(), day.getMonth()]
  const start = Number(order.repetitionStartDate)
  if (!start || dayOfMonth(year, month, start).getTime() !== day.getTime()) return
  const end = Number(order.repetitionEndDate || start)
  return [day, dayOfMonth(year, end < start ? month + 1 : month, end)]
}

function occurrenceTimeFrom(order: Schedule, day: Date): OccurrenceTime | undefined {
  const days = firstAndLastDay(order, day)
  if (!days) return
  const [first, last] = days.map(each => formatDate(each, 'YYYY-MM-DD'))
  const startTime = `${first} ${order.repetitionStartTime || '00:00'}:00`
  const endTime = order.repetitionEndTime ? `${last} ${order.repetitionEndTime}:00` : `${last} 23:59:59`
  // A period from 22:00 to 06:00 ends on the next day.
  if (endTime > startTime) return { day: first, startTime, endTime }
  return {
    day: first,
    startTime,
    endTime: `${formatDate(midnightAfter(days[1]), 'YYYY-MM-DD')} ${order.repetitionEndTime}:00`,
  }
}

/** Returns the next Monday for weekly work orders, and the first of the next month for others. */
export function nextCycleStart({ timeType }: Schedule, day: string) {
  const first = timeToDate(day)!
  const next =
    timeType === 2
      ? midnightAfter(first, 8 - (first.getDay() || 7))
      : new Date(first.getFullYear(), first.getMonth() + 1, 1)
  return formatDate(next, 'YYYY-MM-DD')
}

/**
 * Returns the time of the occurrence on this day. For repeating work orders with a time limit, undefined if no
 * occurrence begins that day, or if it is already over.
 */
export function occurrenceTimeOn(order: Schedule, day: string, now: string): OccurrenceTime | undefined {
  if (order.hasLimit === 2) return { day, startTime: '', endTime: '' }
  if (order.isRepetition === 1) return { day, startTime: order.startTime, endTime: order.endTime }
  const time = occurrenceTimeFrom(order, timeToDate(day)!)
  return time && time.endTime > now ? time : undefined
}

/** In days. Repetitions without an occurrence for this long never have one. */
const maxGap = 62

/** Returns the next occurrence that isn't over yet and overlaps the work order's period. */
export function nextOccurrenceTime(order: Schedule, from: Date): OccurrenceTime | undefined {
  const hasLimit = order.hasLimit === 1
  const begin = hasLimit ? timeToDate(order.startTime) : null
  let day = midnightAfter(begin && begin > from ? begin : from, 0)
  for (let daysTried = 0; daysTried <= maxGap; daysTried++, day = midnightAfter(day)) {
    const time = occurrenceTimeFrom(order, day)
    if (!time) continue
    if (!hasLimit) return { day: time.day, startTime: '', endTime: '' }
    if (time.startTime > order.endTime) return
    if (time.endTime > order.startTime && time.endTime > formatDate(from)) return time
  }
}
