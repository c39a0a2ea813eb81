import type { Repetition } from '../../src/api/records/workOrders'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'

/** When a work order is to be done, and how it repeats. */
export interface Schedule extends Repetition {
  /** 1 has a time limit, 2 has none. */
  hasLimit: 1 | 2
  startTime: string
  endTime: string
  /** 1 once, 2 repeating. */
  isRepetition: 1 | 2
  /** 1 Monday to 7 Sunday. */
  skipDayOfWeek: number[]
}

export interface OccurrenceTime {
  /** "2025-03-05", the day on which it begins. */
  day: string
  startTime: string
  endTime: string
}

export const midnightAfter = (day: Date, days = 1) =>
  new Date(day.getFullYear(), day.getMonth(), day.getDate() + days)

/** The 31st of a month with 30 days is its 30th. */
function dayOfMonth(year: number, month: number, date: number) {
  const last = new Date(year, month + 1, 0)
  return date > last.getDate() ? last : new Date(year, month, date)
}

/** The first and the last day of the occurrence that begins on the day, if one does. */
function daysFrom(order: Schedule, day: Date): [Date, Date] | undefined {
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

function occasionOn(order: Schedule, day: Date): OccurrenceTime | undefined {
  const days = daysFrom(order, day)
  if (!days) return
  const [first, last] = days.map(each => formatDate(each, 'YYYY-MM-DD'))
  const startTime = `${first} ${order.repetitionStartTime || '00:00'}:00`
  const endTime = order.repetitionEndTime ? `${last} ${order.repetitionEndTime}:00` : `${last} 23:59:59`
  // From 22:00 to 06:00 ends on the next day.
  if (endTime > startTime) return { day: first, startTime, endTime }
  return {
    day: first,
    startTime,
    endTime: `${formatDate(midnightAfter(days[1]), 'YYYY-MM-DD')} ${order.repetitionEndTime}:00`,
  }
}

/** The first day of the next week or month: what begins before it is still the same week's or month's work. */
export function nextCycleStart({ timeType }: Schedule, day: string) {
  const first = timeToDate(day)!
  const next =
    timeType === 2
      ? midnightAfter(first, 8 - (first.getDay() || 7))
      : new Date(first.getFullYear(), first.getMonth() + 1, 1)
  return formatDate(next, 'YYYY-MM-DD')
}

/**
 * The period that the rule gives to the occurrence of this day; nothing when it has none on this day, or one that is
 * over by now.
 */
export function occurrenceTimeOn(order: Schedule, day: string, now: string): OccurrenceTime | undefined {
  if (order.hasLimit === 2) return { day, startTime: '', endTime: '' }
  if (order.isRepetition === 1) return { day, startTime: order.startTime, endTime: order.endTime }
  const occasion = occasionOn(order, timeToDate(day)!)
  return occasion && occasion.endTime > now ? occasion : undefined
}

/** In days: occurrences lie two months apart at the most. */
const longestGap = 62

/** The next occurrence that is not over yet and lies within the period of the work order. */
export function nextOccurrenceTime(order: Schedule, from: Date): OccurrenceTime | undefined {
  const limited = order.hasLimit === 1
  const begin = limited ? timeToDate(order.startTime) : null
  let day = midnightAfter(begin && begin > from ? begin : from, 0)
  for (let tried = 0; tried <= longestGap; tried++, day = midnightAfter(day)) {
    const occasion = occasionOn(order, day)
    if (!occasion) continue
    if (!limited) return { day: occasion.day, startTime: '', endTime: '' }
    if (occasion.startTime > order.endTime) return
    if (occasion.endTime > order.startTime && occasion.endTime > formatDate(from)) return occasion
  }
}
