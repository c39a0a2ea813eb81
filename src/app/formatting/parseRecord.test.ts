import { expect, it } from 'vitest'
import { parseRecord } from './values'

const parcel = { logisticCode: 'SF1', remark: '100%' }

it.each([
  ['as it is', parcel, parcel],
  ['encoded', encodeURIComponent(JSON.stringify(parcel)), parcel],
  ['decoded on the way', JSON.stringify(parcel), parcel],
  ['missing', undefined, undefined],
  ['no record', 'abc', undefined],
  ['a number', '12', undefined],
])('parses a record from the props of a page: %s', (_, value, expected) => {
  expect(parseRecord(value)).toEqual(expected)
})
