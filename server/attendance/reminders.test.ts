import { expect, it } from 'vitest'
import { openServices } from '../services'
import { noticesTo } from '../testing'
import { attendanceOf } from './attendance'
import { Reminders } from './reminders'

it.each([
  [
    'a reminder that became due while the server restarted, but only once',
    '2025-03-31',
    [{ adReminderType: 7, attendanceTime: '09:00' }],
  ],
  ['nothing if nobody in the company has clocked in lately', '2025-02-10', []],
])('sends %s', async (_, clockedDay, expected) => {
  let now = new Date(clockedDay).getTime()
  const services = openServices({ isInMemory: true, now: () => now })
  const { userId, companyId } = services.people.byUserName('chenyn')
  const plan = { shiftId: 'day', hireDate: '2025-01-01' } as const
  attendanceOf(services).plans.insert(plan, { companyId, ownerId: userId })
  attendanceOf(services).storeClocks(userId, clockedDay, [])
  // The server's clock was wrong at first.
  now = new Date('2026-04-01T08:49').getTime()
  const start = () => new Reminders(services, attendanceOf(services))
  start()
  now = new Date('2025-04-01T08:49').getTime()
  start()
  now += 2 * 60_000
  for (let starts = 0; starts < 2; starts++) {
    start()
    await services.jobQueue.settle()
    expect(noticesTo(services, 'chenyn')).toMatchObject(expected)
  }
})
