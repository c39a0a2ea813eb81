import { expect, it } from 'vitest'
import { moneyText, sumOfMoney, yuan } from './money'

it.each([
  [12.5, '12.50'],
  [1.005, '1.01'],
  [0.125, '0.13'],
  [1.0049, '1.00'],
  // The result is 0.8049999999999999 instead of 0.805.
  [1.15 * 0.7, '0.81'],
  [123456789.005, '123456789.01'],
  [-3.2, '-3.20'],
  ['8.5', '8.50'],
  ['', '0.00'],
  ['-', '0.00'],
  [undefined, '0.00'],
])('formats %s yuan as %s', (amount, text) => {
  expect(moneyText(amount)).toBe(text)
})

it.each([
  [[], 0],
  [[0.1, 0.2], 0.3],
  [[2 * 10.5, 3.333], 24.33],
  // The amounts are rounded, not their sum.
  [[1.005, 1.005], 2.02],
  [[100, -99.9], 0.1],
])('adds %j up to %d', (amounts, sum) => {
  expect(sumOfMoney(amounts)).toBe(sum)
})

it('shows no amount for empty values', () => {
  expect([yuan(12.5), yuan(0), yuan(''), yuan(undefined)]).toEqual(['￥12.50', '￥0.00', '￥', '￥'])
})
