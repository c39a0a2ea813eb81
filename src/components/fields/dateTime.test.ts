import { expect, it } from 'vitest'
import { pickerColumns, partsToTimestamp } from './dateTime'

const min = partsToTimestamp([2022, 3, 10, 9, 30])
const max = partsToTimestamp([2024, 2, 5, 18, 0])

it.each([
  ['in between', [2023, 6, 15, 12, 0], [2023, 6, 15, 12, 0], [3, 12, 30, 24, 60]],
  ['the first hour', [2022, 3, 10, 9, 40], [2022, 3, 10, 9, 40], [3, 10, 22, 15, 30]],
  ['the last day', [2024, 2, 5, 20, 15], [2024, 2, 5, 18, 0], [3, 2, 5, 19, 1]],
  ['before the first', [2021, 1, 1, 0, 0], [2022, 3, 10, 9, 30], [3, 10, 22, 15, 30]],
  ['a day that the month lacks', [2023, 2, 31, 0, 0], [2023, 2, 28, 0, 0], [3, 12, 28, 24, 60]],
  ['a day alone', [2024, 1, 31], [2024, 1, 31], [3, 2, 31]],
])('offers only dates within the limits: %s', (_, chosen, parts, lengths) => {
  const wheels = pickerColumns(chosen, min, max)
  expect(wheels.parts).toEqual(parts)
  expect(wheels.columns.map(({ length }) => length)).toEqual(lengths)
})
