import { timeToDate } from '../../src/app/formatting/dates'

const hour = 3600_000

/** Returns the time for a reminder: a day before the end, or an hour if the work order takes less than two days. */
export function reminderTime({ startTime, endTime }: { startTime: string; endTime: string }) {
  const [start, end] = [startTime, endTime].map(timeToDate)
  if (!start || !end) return null
  const ahead = end.getTime() - start.getTime() < 48 * hour ? hour : 24 * hour
  return new Date(end.getTime() - ahead)
}
