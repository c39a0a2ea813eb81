import type { WorkOrderStatus } from '../../src/api/records/workOrders'

/** One principal's part in an occurrence, as far as its status depends on it. */
export interface PartProgress {
  /** Percent. */
  schedule: number
  /** What ended the work: 3 completed, 4 scored, 5 cancelled. */
  closed?: 3 | 4 | 5
}

/** 1 or 2, whether or not the time is up. */
const openStatus = (works: PartProgress[]) => (works.some(({ schedule }) => schedule > 0) ? 2 : 1)

export const statusOfPart = (part: PartProgress) => part.closed ?? openStatus([part])

export function statusOfAll(parts: PartProgress[]): Exclude<WorkOrderStatus, 6> {
  const counting = parts.filter(({ closed }) => closed !== 5)
  if (!counting.length) return parts.length ? 5 : 1
  if (counting.every(({ closed }) => closed === 4)) return 4
  if (counting.every(({ closed }) => closed)) return 3
  return openStatus(counting)
}

/** Open work is overdue from its end on. Without an end it never is. */
export const statusAt = (status: WorkOrderStatus, endTime: string, now: string): WorkOrderStatus =>
  status < 3 && endTime && endTime <= now ? 6 : status
