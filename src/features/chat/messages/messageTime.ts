import { toPhoneClock, dateFormats } from '@/app/formatting/dates'

const day = 24 * 3600_000

/** Formats the time when a message was sent (in ms). Messages from today have no date. */
export function messageTime(sent: number, now: number | Date = Date.now()) {
  const endOfToday = new Date(now).setHours(0, 0, 0, 0) + day - 1
  const { hhmm, zhYYMMdd } = dateFormats(toPhoneClock(sent))
  return endOfToday - sent <= day ? hhmm : `${zhYYMMdd} ${hhmm}`
}
