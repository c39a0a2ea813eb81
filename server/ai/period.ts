import { timeToDate } from '../../src/app/dates'
import type { SummaryForm } from '../../src/api/records/ai'

const day = 24 * 3600_000

/** From which moment until before which other. Weeks begin on Monday; a missing day leaves its side open. */
export function periodOf(
  { type, startTime, endTime }: Pick<SummaryForm, 'type' | 'startTime' | 'endTime'>,
  now: number,
): [from: number, to: number] {
  const today = new Date(now)
  today.setHours(0, 0, 0, 0)
  if (type === 4) {
    const end = timeToDate(endTime)
    // A day of the clock change has 23 or 25 hours.
    end?.setDate(end.getDate() + 1)
    return [timeToDate(startTime)?.getTime() ?? 0, end?.getTime() ?? now + day]
  }
  if (type === 2) today.setDate(today.getDate() - ((today.getDay() + 6) % 7))
  if (type === 3) today.setDate(1)
  return [today.getTime(), now + day]
}
