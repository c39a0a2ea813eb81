import { expect, it } from 'vitest'
import { formatDate } from '../../src/app/formatting/dates'
import { growth, comparedRanges, type PeriodUnit } from './periods'

const text = ({ from, before }: { from: number; before: number }) =>
  [from, before].map(time => formatDate(time, 'YYYY-MM-DD HH:mm')).join(' - ')

it.each<[PeriodUnit, string, string, string]>([
  ['day', '2026-03-01 08:30', '2026-02-28 00:00 - 2026-02-28 08:30', '2025-03-01 00:00 - 2025-03-01 08:30'],
  ['month', '2026-03-30 12:00', '2026-02-01 00:00 - 2026-03-01 00:00', '2025-03-01 00:00 - 2025-03-30 12:00'],
  [
    'quarter',
    '2026-02-10 09:00',
    '2025-10-01 00:00 - 2025-11-10 09:00',
    '2025-01-01 00:00 - 2025-02-10 09:00',
  ],
  ['year', '2028-02-29 12:00', '2027-01-01 00:00 - 2027-03-01 00:00', '2027-01-01 00:00 - 2027-03-01 00:00'],
])('compares the %s until %s with the same part of earlier periods', (period, now, last, yearAgo) => {
  const stretches = comparedRanges(period, new Date(now).getTime())
  expect([text(stretches.last), text(stretches.yearAgo)]).toEqual([last, yearAgo])
})

it.each([
  [3, 2, 50],
  [1, 3, -67],
  [0, 4, -100],
  [5, 0, 100],
  [0, 0, 0],
])('a change to %d from %d is a growth of %d %%', (current, former, percent) => {
  expect(growth(current, former)).toBe(percent)
})
