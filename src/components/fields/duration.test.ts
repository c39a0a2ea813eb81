import { expect, it } from 'vitest'
import { durationOf } from './duration'

it.each([
  [[2, 0, 0, 0], 5_184_000_000],
  [[2, 0, 3, 0], 5_443_200_000],
  [[0, 4, 0, 24], 2_505_600_000],
])('%o months, weeks, days and hours', (counts, duration) => {
  expect(durationOf(counts)).toBe(duration)
})
