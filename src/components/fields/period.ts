import { formatDate, timeToDate } from '@/app/formatting/dates'

const day = 24 * 3600_000

/** Units of a duration, the longest first. A month always has 30 days, and a year 12 months. */
export const periodUnits = [
  { name: '年', length: 360 * day, max: 36 },
  { name: '月', length: 30 * day, max: 36 },
  { name: '周', length: 7 * day, max: 150 },
  { name: '天', length: day, max: 1000 },
  { name: '时', length: 3600_000, max: 1000 },
]

interface Period {
  startTime: string
  endTime: string
}

/** The picker for the end has no seconds. If the start had some, a day would count as 23 hours. */
export const wholeMinute = (moment: number) => moment - (moment % 60_000)
const minuteOf = (time: string) => wholeMinute(timeToDate(time)?.getTime() ?? NaN)

/** Returns the number of each unit in a period. Empty texts instead of 0. */
export function amountsOf({ startTime, endTime }: Period): (number | '')[] {
  let remaining = minuteOf(endTime) - minuteOf(startTime)
  if (!(remaining > 0)) return periodUnits.map(() => '')
  return periodUnits.map(({ length }) => {
    const amount = Math.floor(remaining / length)
    remaining -= amount * length
    return amount || ''
  })
}

/** Returns the period from `startTime`, or else from now, with the duration `amounts`. */
export function periodOf(amounts: (number | '')[], startTime: string, now: number): Period | undefined {
  const total = periodUnits.reduce((sum, { length }, index) => sum + length * (amounts[index] || 0), 0)
  if (total <= 0) return
  const start = timeToDate(startTime)?.getTime() ?? wholeMinute(now)
  return { startTime: formatDate(start), endTime: formatDate(start + total) }
}

export function periodProblem({ startTime, endTime }: Period) {
  if (!startTime || !endTime) return '请选择周期'
  return endTime > startTime ? '' : '开始时间大于结束时间'
}

/** Checks only that both times are set, not their order. */
export function missingTimeProblem({ startTime, endTime }: Period) {
  if (!startTime) return '请选择开始时间'
  return endTime ? '' : '请选择结束时间'
}
