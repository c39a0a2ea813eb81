import type { PeriodicTask } from '../../src/api/records/periodicTasks'
import { timeToDate } from '../../src/app/formatting/dates'
import { monthList, quarterMonthList } from '../../src/features/periodic-tasks/options'
import { midnightAfter } from '../work-orders/repetition'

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
    // Days that the month doesn't have, such as the 31st, fall on its last day.
    list.some(each => each === date || (isLast && each > date && each <= 31))
  )
}

/** Maximum number of days between two yearly reminders. */
const maxGap = 366

/** Returns the next time after `now`, or the time of a one-time task. Undefined if the schedule is incomplete. */
export function nextReminderAt(schedule: Schedule, now: number): number | undefined {
  const { timeType, timeObj, cronExpression } = schedule
  if (timeType === 5) return timeToDate(cronExpression)?.getTime() || undefined
  if (!timeObj.time) return
  const [hours, minutes] = timeObj.time.split(':').map(Number)
  let day = midnightAfter(new Date(now), 0)
  for (let count = 0; count <= maxGap; count++, day = midnightAfter(day)) {
    if (!isOnDay(schedule, day)) continue
    const time = new Date(day).setHours(hours, minutes)
    if (time > now) return time
  }
}
