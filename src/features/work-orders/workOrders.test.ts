import { expect, it } from 'vitest'
import type { WorkOrderDetail, WorkOrderStatus } from '@/api/records/workOrders'
import { partActions, type PartAction } from './rules'
import { noteToWorkOrder, roleCounts, statusText, statusWithWork } from './workOrders'

it.each([
  [{ status: 2, schedule: 40 }, '40%'],
  [{ status: 6, schedule: 40 }, '已逾期'],
  [{ status: '3' as never }, '已完成'],
  [{ status: 9 as never }, ''],
  [{}, ''],
] as const)('formats %o as "%s"', (part, text) => {
  expect(statusText(part)).toBe(text)
})

// A is the initiator, B the assignee, C neither.
it.each<[type: 1 | 2 | 3, status: WorkOrderStatus, who: string, may: PartAction[]]>([
  [3, 1, 'A', ['comment', 'transfer', 'cancelWordOrder', 'deletePerson']],
  [3, 3, 'A', ['checkmark', 'comment', 'deletePerson']],
  [3, 4, 'A', ['comment', 'deletePerson']],
  [3, 6, 'A', ['comment', 'transfer', 'cancelWordOrder', 'deletePerson']],
  [3, 2, 'B', ['schedule', 'comment', 'transfer']],
  [3, 6, 'B', ['schedule', 'comment', 'transfer']],
  [3, 3, 'B', ['comment']],
  [3, 1, 'C', ['comment']],
  [1, 1, 'B', ['transformWordOrder', 'comment', 'transfer']],
  [2, 1, 'B', ['transformWordOrder', 'comment']],
  [2, 1, 'C', ['transformWordOrder', 'comment']],
])('for type %d in status %d, allows %s: %o', (type, status, who, may) => {
  expect(partActions({ type, initiator: 'A' }, { status, principal: 'B' }, who)).toEqual(may)
})

it.each([
  ['show', { overdue: 2, notStart: 3 }, 6, 1],
  ['show', { notStart: 5, underway: 4 }, 1, 3],
  ['role', { notStart: 5, underway: 4 }, 2, 1],
  ['show', { canceled: 1 }, 5, 5],
] as const)('after %s, a list with %o starts with status %d', (after, counts, status, timeType) => {
  expect(statusWithWork(counts, after)).toEqual({ status, timeType })
})

it('keeps the status if there are no work orders', () => {
  expect(statusWithWork({ notStart: 0 }, 'show')).toBeUndefined()
})

it('counts unfinished work orders and all copies for the role tabs', () => {
  const counts = { notStart: 1, underway: 2, completed: 4, scored: 8, canceled: 16, overdue: 32, total: 63 }
  expect(roleCounts({ initiator: counts, principal: counts, carbon: { total: 5 } })).toEqual({
    initiator: 39,
    principal: 35,
    carbon: 5,
  })
  expect(roleCounts({})).toEqual({ initiator: 0, principal: 0, carbon: 0 })
})

it('converts a quick note to a work order with the selected period', () => {
  const note = { type: 1, title: '联系供应商', status: 0, startTime: '2025-01-01 00:00:00' } as never
  const period = { startTime: '2025-03-05 09:00:00', endTime: '2025-03-06 18:00:00' }
  expect(noteToWorkOrder(note as WorkOrderDetail, period)).toMatchObject({
    ...period,
    title: '联系供应商',
    type: 3,
    status: 1,
  })
})
