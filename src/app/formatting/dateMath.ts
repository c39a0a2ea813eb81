import { dateOf, getDate, timeToDate, dateFormats } from './dates'

export const minute = 60_000
export const hour = 60 * minute

/** Timestamp in ms; `NaN` for an empty text. */
export const toTimestamp = (text?: string) => timeToDate(text)?.getTime() ?? NaN

export function addDays(date: string | number, days: number) {
  const { yy, M, d } = dateFormats(date)
  return getDate(dateOf(yy, M, d + days))
}
