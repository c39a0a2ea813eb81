import { expect, it } from 'vitest'
import { parcelFrom } from './parcel'

const parcel = { logisticCode: 'SF1', remark: '100%' }

it.each([
  ['as the card sends it', encodeURIComponent(JSON.stringify(parcel)), parcel],
  ['decoded on the way', JSON.stringify(parcel), parcel],
  ['missing', '', undefined],
  ['no record', 'abc', undefined],
  ['a number', '12', undefined],
])('reads the parcel of the page: %s', (_, params, expected) => {
  expect(parcelFrom(params)).toEqual(expected)
})
