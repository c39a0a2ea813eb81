const hour = 3600_000
const day = 24 * hour

/** A month always has 30 days. */
export const durationUnits = [
  { label: '月', last: 12, length: 30 * day },
  { label: '周', last: 4, length: 7 * day },
  { label: '天', last: 30, length: day },
  { label: '时', last: 24, length: hour },
]

/** Returns a duration in ms. `counts` has the number of each unit. */
export const durationOf = (counts: readonly number[]) =>
  durationUnits.reduce((sum, { length }, index) => sum + counts[index] * length, 0)
