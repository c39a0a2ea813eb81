import type { WorkOrderStatus } from '../../src/api/records/workOrders'

/** The fields that decide the status of an assignee's part. */
export interface PartProgress {
  /** Progress in per cent. */
  schedule: number
  /** 3: completed, 4: scored, 5: cancelled. */
  closed?: 3 | 4 | 5
}

/** 1: not started, 2: in progress. `statusAt` decides whether work is overdue. */
const openStatus = (parts: PartProgress[]) => (parts.some(({ schedule }) => schedule > 0) ? 2 : 1)

export const statusOfPart = (part: PartProgress) => part.closed ?? openStatus([part])

export function statusOfAll(parts: PartProgress[]): Exclude<WorkOrderStatus, 6> {
  const uncancelled = parts.filter(({ closed }) => closed !== 5)
  if (!uncancelled.length) return parts.length ? 5 : 1
  if (uncancelled.every(({ closed }) => closed === 4)) return 4
  if (uncancelled.every(({ closed }) => closed)) return 3
  return openStatus(uncancelled)
}

/** Open work is overdue (6) from its end on. */
export const statusAt = (status: WorkOrderStatus, endTime: string, now: string): WorkOrderStatus =>
  status < 3 && endTime && endTime <= now ? 6 : status
