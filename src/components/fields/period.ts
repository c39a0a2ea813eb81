import { formatDate, timeToDate } from '@/app/formatting/dates'

const day = 24 * 3600_000

/** A period as people say it; a month has 30 days and a year 12 months. The longest unit comes first. */
export const periodUnits = [
  { name: '年', length: 360 * day, most: 36 },
  { name: '月', length: 30 * day, most: 36 },
  { name: '周', length: 7 * day, most: 150 },
  { name: '天', length: day, most: 1000 },
  { name: '时', length: 3600_000, most: 1000 },
]

interface Period {
  startTime: string
  endTime: string
}

/** The wheels that pick an end have no seconds: with those of the start, a day would be an hour short. */
export const wholeMinute = (moment: number) => moment - (moment % 60_000)
const minuteOf = (time: string) => wholeMinute(timeToDate(time)?.getTime() ?? NaN)

/** How many of each unit a period takes; nothing for none of them. */
export function amountsOf({ startTime, endTime }: Period): (number | '')[] {
  let left = minuteOf(endTime) - minuteOf(startTime)
  if (!(left > 0)) return periodUnits.map(() => '')
  return periodUnits.map(({ length }) => {
    const amount = Math.floor(left / length)
    left -= amount * length
    return amount || ''
  })
}

/** The period that takes so long, from its start or else from now. */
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

/** Both ends have to be there. They are not compared. */
export function missingTimeProblem({ startTime, endTime }: Period) {
  if (!startTime) return '请选择开始时间'
  return endTime ? '' : '请选择结束时间'
}
