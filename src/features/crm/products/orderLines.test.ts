import { expect, it } from 'vitest'
import { discountOf, toOrderLine, sumOfLines, yuanEach } from './orderLines'

it('rounds each line to whole cents, exact halves up, and then adds them', () => {
  const lines = [
    { number: 2, unitPrice: 10.5 },
    { number: 1, unitPrice: 3.333 },
    { number: 1, unitPrice: 1.005 },
  ]
  expect(sumOfLines(lines as never, 'unitPrice')).toBe(25.34)
  expect(sumOfLines([], 'price')).toBe(0)
  expect([0.0085, 7500.5].map(yuanEach)).toEqual(['￥0.0085', '￥7500.50'])
})

it('says how much of the list price is asked for', () => {
  expect([discountOf(90, 120), discountOf(2, 3), discountOf(5, 0), discountOf('', 5)]).toEqual([
    '75.00%',
    '66.67%',
    '0%',
    '0%',
  ])
  expect(
    toOrderLine({ price: 1, packagePrice: 1 }, { unitPrice: 0.1, number: 3, discription: '' }).lumpSum,
  ).toBe(0.3)
})
