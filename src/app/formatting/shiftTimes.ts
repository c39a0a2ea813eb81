import type { ClockInEntry, OfficeHours } from '@/api/records/attendance'
import { padZero } from './dates'
import { addDays } from './dateMath'

/** "08:30" is 8.5; nothing is 0. */
function clockHours(time = '') {
  const [hours, minutes] = time.split(':').map(Number)
  return (hours || 0) + (minutes || 0) / 60
}

/**
 * The clock points of a day, on and off in turn. All that come after the latest time of day belong to the next
 * day: a shift from 22:00 to 06:00 ends tomorrow.
 */
export function clockPointsOf<Pair extends OfficeHours>(
  shiftTimes: readonly Pair[],
  { date = '' }: { date?: string } = {},
): ClockInEntry<Pair>[] {
  const points = shiftTimes.flatMap(pair => [
    { ...pair, checkinType: 1 as const, time: pair.officeTime ?? '' },
    { ...pair, checkinType: 2 as const, time: pair.closingTime ?? '' },
  ])
  const hours = points.map(point => clockHours(point.time))
  const latest = hours.indexOf(Math.max(...hours))
  return points.map((point, position) => ({
    ...point,
    clockInTime: date && point.time ? `${addDays(date, position > latest ? 1 : 0)} ${clock(point.time)}` : '',
  }))
}

const clock = (time: string) => {
  const [hours, minutes] = time.split(':')
  return `${padZero(hours)}:${padZero(minutes)}:00`
}
