import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { formatDate } from '../../src/app/formatting/dates'
import { hour } from '../../src/app/formatting/dateMath'
import { monthList, quarterMonthList } from '../../src/features/periodic-tasks/options'
import { openServices } from '../services'
import { settings } from '../settings'
import { periodicTasksOf } from './periodicTasks'
import { taskForm } from './requests'

const dataFolder = mkdtempSync(join(tmpdir(), 'year-'))
afterAll(() => rmSync(dataFolder, { recursive: true }))

const year = 2028
const count = 1000

interface Sample {
  timeType: 1 | 2 | 3 | 4 | 5
  /** Index in the year or, for quarterly tasks, in the quarter. */
  month: number
  days: number[]
  time: [hours: number, minutes: number]
  /** Number of reminders, 0 for no limit. */
  times: number
}

const samples = Array.from({ length: count }, (_, index): Sample => {
  const timeType = ([1, 2, 3, 5, 1, 2, 3, 5, 1, 4] as const)[index % 10]
  const length = timeType === 4 ? 7 : 31
  return {
    timeType,
    month: timeType === 2 ? index % 3 : index % 12,
    days: Array.from({ length: index % 4 ? 1 : 3 }, (_, part) => ((index * 7 + part * 2) % length) + 1),
    time: [(index * 5) % 24, (index * 13) % 60],
    times: index % 7 === 0 ? 1 + (index % 4) : 0,
  }
})

function dueTimesOf({ timeType, month, days, time }: Sample) {
  const months = Array.from({ length: 12 }, (_, index) => index).filter(
    index => timeType > 2 || (timeType === 2 ? index % 3 : index) === month,
  )
  const daysInMonth = (index: number) => {
    const last = new Date(year, index + 1, 0).getDate()
    if (timeType !== 4) return days.map(day => Math.min(day, last))
    const all = Array.from({ length: last }, (_, index) => index + 1)
    return all.filter(day => days.includes(new Date(year, index, day).getDay() || 7))
  }
  const once = [new Date(year, month, days[0], ...time).getTime()]
  const dueTimes =
    timeType === 5
      ? once
      : months.flatMap(index => daysInMonth(index).map(day => new Date(year, index, day, ...time).getTime()))
  return dueTimes.sort((one, other) => one - other)
}

it('sends the reminders of 1,000 tasks on time and once, through a year with restarts', async () => {
  const start = new Date(year, 0, 1).getTime()
  let clock = start - 1
  const open = () => {
    const run = { isOver: false }
    const services = openServices({
      settings: { ...settings, dataFolder },
      // A server that was stopped must not run any more jobs.
      now: () => (run.isOver ? 0 : clock),
    })
    return { run, services, tasks: periodicTasksOf(services) }
  }
  let server = open()

  const lin = server.services.people.byUserName('linxm')
  server.services.db.transaction(() => {
    for (const [index, { timeType, month, days, time, times }] of samples.entries())
      server.tasks.save(
        lin,
        taskForm.parse({
          content: String(index),
          timeType,
          cronExpression: formatDate(new Date(year, month, days[0], ...time)),
          timeObj: {
            list: days,
            time: time.map(part => String(part).padStart(2, '0')).join(':'),
            month: { 1: monthList[month], 2: quarterMonthList[month] }[timeType as number] ?? '',
          },
          remindMethod: '1',
          remindedType: 3,
          remindedUsers: [{ userId: lin.userId }],
          executeMethod: times ? 2 : 1,
          executeNumber: times || '',
          isSchedule: '',
          status: 0,
        }),
      )
  })()

  const runTimes: number[] = []
  for (let day = 0; day < 366; day++) {
    // From time to time, the server is down for five days.
    if (day % 60 > 54) continue
    for (const time of [6, 12, 18, 24]) {
      clock = start + (day * 24 + time) * hour
      runTimes.push(clock)
      if (day % 12 === 0 && time === 12) {
        server.services.jobQueue.run()
        server.run.isOver = true
        await server.services.jobQueue.settle()
        server.services.db.close()
        server = open()
      }
      await server.services.jobQueue.settle()
    }
  }

  const notices = server.services.db
    .prepare(`select payload ->> 'data' ->> 'content' as task, time from chat_message order by seq`)
    .all() as { task: string; time: number }[]
  const times = samples.map((): number[] => [])
  for (const { task, time } of notices) times[Number(task)].push(time * 1000)
  // Reminders that were missed while the server was down are sent and counted once.
  const expected = samples.map(sample =>
    [...new Set(dueTimesOf(sample).map(dueTime => runTimes.find(runTime => runTime >= dueTime)!))].slice(
      0,
      sample.times || undefined,
    ),
  )
  expect(times).toEqual(expected)
}, 600_000)
