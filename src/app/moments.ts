import { formatDate, timeToDate } from './dates'

export const minute = 60_000
export const hour = 60 * minute

/** Milliseconds; no number for an empty text. */
export const momentOf = (text?: string) => timeToDate(text)?.getTime() ?? NaN

/** The date some days later, or earlier. */
export function dayAfter(date: string | number, days: number) {
  const day = new Date(typeof date === 'number' ? date : momentOf(date))
  day.setDate(day.getDate() + days)
  return formatDate(day, 'YYYY-MM-DD')
}
