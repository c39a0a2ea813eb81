import { expect, it } from 'vitest'
import { pointStatus } from './pointStatus'

const begin = { type: 1, workDate: '09:00', workDateAll: '2025-03-04 09:00', late: 5, upMiss: 60 }
const end = { type: 2, workDate: '18:00', workDateAll: '2025-03-04 18:00' }
it.each([
  [begin, 0, '09:04', 1],
  [begin, 50, '08:50', 5],
  [begin, 50, '09:05', 2],
  [begin, 0, '10:00', 2],
  [begin, 0, '10:01', 3],
  [{ ...begin, leaveType: 5 }, 0, '09:55', 1],
  [end, 0, '18:00', 4],
  [end, 50, '18:01', 1],
] as const)('returns the status for %o, %d m outside at %s', (point, mLen, time, status) => {
  expect(pointStatus(point, mLen, new Date(`2025-03-04T${time}`).getTime())).toBe(status)
})
