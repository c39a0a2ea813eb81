export type PeriodUnit = 'day' | 'month' | 'quarter' | 'year'

/** In ms since the epoch. `before` is exclusive. */
export interface TimeRange {
  from: number
  before: number
}

const monthsIn: Record<PeriodUnit, number> = { day: 0, month: 1, quarter: 3, year: 12 }

/** Returns the same time in an earlier month, or the end of that month if it is too short. */
function monthsBefore(date: Date, months: number) {
  const [year, month] = [date.getFullYear(), date.getMonth() - months]
  const result = new Date(date)
  result.setFullYear(year, month, date.getDate())
  return Math.min(result.getTime(), new Date(year, month + 1, 1).getTime())
}

function dayBefore(date: Date) {
  const result = new Date(date)
  result.setDate(date.getDate() - 1)
  return result.getTime()
}

/** Returns the current period until now, the same part of the previous one, and the same part a year ago. */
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
    last: earlier(monthsIn[period]),
    yearAgo: earlier(12),
  }
}

/** In per cent. */
export function growth(current: number, previous: number) {
  if (!previous) return current ? 100 : 0
  return Math.round(((current - previous) / previous) * 100)
}
