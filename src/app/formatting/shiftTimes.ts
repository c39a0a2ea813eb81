import type { ClockInEntry, OfficeHours } from '@/api/records/attendance'
import { padZero } from './dates'
import { addDays } from './dateMath'

/** Converts "08:30" to 8.5, and a missing time to 0. */
function clockHours(time = '') {
  const [hours, minutes] = time.split(':').map(Number)
  return (hours || 0) + (minutes || 0) / 60
}

/**
 * Returns the clock-in and clock-out times of a day, in turn. Times after midnight get the next date, such as the end
 * of a shift from 22:00 to 06:00.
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
    clockInTime:
      date && point.time ? `${addDays(date, position > latest ? 1 : 0)} ${toClockTime(point.time)}` : '',
  }))
}

const toClockTime = (time: string) => {
  const [hours, minutes] = time.split(':')
  return `${padZero(hours)}:${padZero(minutes)}:00`
}
