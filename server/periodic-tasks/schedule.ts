import type { PeriodicTask } from '../../src/api/records/periodicTasks'
import { timeToDate } from '../../src/app/formatting/dates'
import { monthList, quarterMonthList } from '../../src/features/periodic-tasks/options'
import { midnightAfter } from '../work-orders/repetition'

/** When a periodic task reminds. */
export type Schedule = Pick<PeriodicTask, 'timeType' | 'timeObj' | 'cronExpression'>

function isInMonth({ timeType, timeObj }: Schedule, month: number) {
  if (timeType === 1) return monthList[month] === timeObj.month
  if (timeType === 2) return quarterMonthList[month % 3] === timeObj.month
  return true
}

function isOnDay(schedule: Schedule, day: Date) {
  const { list } = schedule.timeObj
  if (schedule.timeType === 4) return list.includes(day.getDay() || 7)
  const date = day.getDate()
  const isLast = midnightAfter(day).getDate() === 1
  return (
    isInMonth(schedule, day.getMonth()) &&
    // Days that the month lacks fall on its last one.
    list.some(each => each === date || (isLast && each > date && each <= 31))
  )
}

/** Days from one yearly reminder to the next, at the most. */
const longestGap = 366

/** The first moment of a rhythm after `now`, or the one moment of a task without one. Nothing for half a rule. */
export function nextMoment(schedule: Schedule, now: number): number | undefined {
  const { timeType, timeObj, cronExpression } = schedule
  if (timeType === 5) return timeToDate(cronExpression)?.getTime() || undefined
  if (!timeObj.time) return
  const [hours, minutes] = timeObj.time.split(':').map(Number)
  let day = midnightAfter(new Date(now), 0)
  for (let tried = 0; tried <= longestGap; tried++, day = midnightAfter(day)) {
    if (!isOnDay(schedule, day)) continue
    const moment = new Date(day).setHours(hours, minutes)
    if (moment > now) return moment
  }
}
