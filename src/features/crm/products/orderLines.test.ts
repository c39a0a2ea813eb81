import { expect, it } from 'vitest'
import { discountText, toOrderLine, sumOfLines, unitPriceText } from './orderLines'

it('rounds each line to cents before adding them', () => {
  const lines = [
    { number: 2, unitPrice: 10.5 },
    { number: 1, unitPrice: 3.333 },
    { number: 1, unitPrice: 1.005 },
  ]
  expect(sumOfLines(lines as never, 'unitPrice')).toBe(25.34)
  expect(sumOfLines([], 'price')).toBe(0)
  expect([0.0085, 7500.5].map(unitPriceText)).toEqual(['￥0.0085', '￥7500.50'])
})

it('formats the share of the list price', () => {
  expect([discountText(90, 120), discountText(2, 3), discountText(5, 0), discountText('', 5)]).toEqual([
    '75.00%',
    '66.67%',
    '0%',
    '0%',
  ])
  expect(
    toOrderLine({ price: 1, packagePrice: 1 }, { unitPrice: 0.1, number: 3, discription: '' }).lumpSum,
  ).toBe(0.3)
})
