import { expect, it } from 'vitest'
import type { WorkOrderStatus } from '../../src/api/records/workOrders'
import { statusAt, statusOfAll, type PartProgress } from './status'

const work = (schedule: number, closed?: PartProgress['closed']): PartProgress => ({ schedule, closed })
const [open, begun, done, scored, cancelled] = [work(0), work(40), work(100, 3), work(100, 4), work(0, 5)]

it.each<[parts: PartProgress[], endTime: string, status: WorkOrderStatus]>([
  [[open, open], '', 1],
  [[open, begun], '', 2],
  [[open, done], '', 2],
  [[done, scored], '', 3],
  [[scored, cancelled], '', 4],
  [[cancelled, cancelled], '2025-03-01 18:00:00', 5],
  [[begun, done], '2025-03-01 18:00:00', 6],
  [[done, cancelled], '2025-03-01 18:00:00', 3],
  [[open], '2025-03-09 18:00:00', 1],
  [[], '2025-03-09 18:00:00', 1],
])('the status of %j, due at "%s", is %d', (parts, endTime, status) => {
  expect(statusAt(statusOfAll(parts), endTime, '2025-03-05 12:00:00')).toBe(status)
})
