import { expect, it } from 'vitest'
import type { CrmOrder } from '@/api/records/crm'
import { crmOrderActions, paymentPercent, orderStatusChip } from './order'

const order = (approvalStatus: number, orderStatus: number, hasPlan = false, canChange = true) =>
  ({ approvalStatus, orderStatus, orderCollectionPlanId: hasPlan ? '1' : '', canChange }) as CrmOrder

it.each([
  ['passed', order(3, 1), 'plan cancel'],
  ['without audit', order(0, 1), 'plan cancel edit'],
  ['with a plan', order(3, 1, true), 'pay cancel'],
  ['partly paid', order(3, 2, true), 'pay finish'],
  ['partly paid, it says, without a plan', order(3, 2), ''],
  ['done', order(3, 3, true), 'repeat'],
  ['cancelled', order(3, 4), 'repeat remove'],
  ['cancelled, while it waits for its audit', order(1, 4), 'remove edit'],
  ['waiting for its audit', order(1, 1), 'edit'],
  ['rejected', order(4, 1), ''],
  ["somebody else's", order(0, 1, true, false), ''],
  ["somebody else's and done", order(3, 3, true, false), 'repeat'],
])('returns the permitted actions for an order: %s', (_, order, actions) => {
  const may = Object.entries(crmOrderActions(order)).filter(([, may]) => may)
  expect(may.map(([name]) => name).join(' ')).toBe(actions)
})

it('shows the audit status until the order is passed or cancelled', () => {
  const labels = [order(2, 2), order(3, 2), order(1, 4)].map(order => orderStatusChip(order)?.label)
  expect(labels).toEqual(['审核中', '回款中', '已取消'])
})

it('rounds the progress down to whole percent', () => {
  expect(paymentPercent({ collectionAmount: 3399, orderAmount: 10000 })).toBe(33)
  expect(paymentPercent({ collectionAmount: 2900, orderAmount: 10000 })).toBe(29)
  expect(paymentPercent({ collectionAmount: 10, orderAmount: 0 })).toBe(0)
})
