export type PeriodUnit = 'day' | 'month' | 'quarter' | 'year'

/** From a moment to the one before another, in milliseconds. */
export interface TimeRange {
  from: number
  before: number
}

/** How many months a period has. */
const monthsOf: Record<PeriodUnit, number> = { day: 0, month: 1, quarter: 3, year: 12 }

/** The same time of another month. Of a month that has no such day it is the end. */
function monthsBefore(date: Date, months: number) {
  const [year, month] = [date.getFullYear(), date.getMonth() - months]
  const same = new Date(date)
  same.setFullYear(year, month, date.getDate())
  return Math.min(same.getTime(), new Date(year, month + 1, 1).getTime())
}

function dayBefore(date: Date) {
  const same = new Date(date)
  same.setDate(date.getDate() - 1)
  return same.getTime()
}

/** The period so far, and with what it is compared: the same stretch of the last period, and of the last year. */
export function comparedRanges(period: PeriodUnit, now: number) {
  const end = new Date(now)
  const [year, month] = [end.getFullYear(), end.getMonth()]
  const start = {
    day: new Date(year, month, end.getDate()),
    month: new Date(year, month, 1),
    quarter: new Date(year, month - (month % 3), 1),
    year: new Date(year, 0, 1),
  }[period]
  const earlier = (months: number): TimeRange => {
    const [from, before] = [start, end].map(date => (months ? monthsBefore(date, months) : dayBefore(date)))
    return { from, before }
  }
  return {
    current: { from: start.getTime(), before: now + 1 },
    last: earlier(monthsOf[period]),
    yearAgo: earlier(12),
  }
}

/** By how many per cent there is more now. */
export function growth(current: number, former: number) {
  if (!former) return current ? 100 : 0
  return Math.round(((current - former) / former) * 100)
}
