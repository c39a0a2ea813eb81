import { expect, it } from 'vitest'
import type { WorkOrderDetail } from '@/api/records/workOrders'
import { countsDown, timeLeft } from './timeLeft'

it.each([
  [90, '01时30分'],
  [2 * 1440 + 3 * 60, '02天03时00分'],
  [1440 + 5, '01天00时05分'],
  [59, '59分'],
  [0.9, ''],
  [-10, ''],
])('formats %s minutes as "%s"', (minutes, text) => {
  expect(timeLeft(minutes * 60_000)).toBe(text)
})

it.each([
  [[], false],
  [[1], true],
  [[3], false],
  [[3, 1], true],
  [[6, 1], false],
])('shows a countdown for the statuses %j: %s', (statuses, counts) => {
  const order = { workOrderDetailPrincipalVos: statuses.map(status => ({ status })) }
  expect(countsDown(order as WorkOrderDetail)).toBe(counts)
})
