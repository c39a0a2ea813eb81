import { expect, it } from 'vitest'
import { formatDate } from '../../src/app/dates'
import { periodOf } from './period'

// A Sunday, the last day of its week.
const now = new Date(2026, 2, 8, 15).getTime()

it.each([
  [1, '', '', '2026-03-08', undefined],
  [2, '', '', '2026-03-02', undefined],
  [3, '2026-01-01', '2026-01-02', '2026-03-01', undefined],
  [4, '2026-02-27', '2026-02-28', '2026-02-27', '2026-03-01'],
  [4, '', '2026-02-28', undefined, '2026-03-01'],
  [4, '2026-02-27', '', '2026-02-27', undefined],
] as const)('range %s from "%s" to "%s" begins on %s', (type, startTime, endTime, begins, ends) => {
  const [from, to] = periodOf({ type, startTime, endTime }, now)
  expect(from && formatDate(from)).toBe(begins ? `${begins} 00:00:00` : 0)
  if (ends) expect(formatDate(to)).toBe(`${ends} 00:00:00`)
  else expect(to).toBeGreaterThan(now)
})
