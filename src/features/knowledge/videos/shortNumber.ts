/** Shortens large numbers: 12345 becomes "1.2万". */
export const shortNumber = (count = 0) =>
  count < 10_000 ? String(count) : `${(count / 10_000).toFixed(1)}万`
