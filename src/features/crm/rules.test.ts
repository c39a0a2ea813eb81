import { expect, it } from 'vitest'
import type { CrmAuditNode, CrmAuditStatus } from '@/api/records/crm'
import { auditEntryOf, canManageCustomer, rejectReason } from './rules'

const entry = (approvalNodes: string, approvalStatus?: number, approvalPersonId = '7'): CrmAuditNode => ({
  approvalNodes,
  approvalStatus,
  approvalPersonId,
  remark: `因为${approvalNodes}`,
})

it.each<[string, CrmAuditStatus, CrmAuditNode[], boolean, string | undefined]>([
  ['the first that waits', 1, [entry('a', 3), entry('b', 1), entry('c', 1)], false, 'b'],
  ['one of an audit underway', 2, [entry('a', 1)], false, 'a'],
  ['none of somebody else', 1, [entry('a', 1, '8')], false, undefined],
  ['none of a passed record', 3, [entry('a', 1)], false, undefined],
  ['one without a state, of a customer', 1, [entry('a')], true, 'a'],
  ['none without a state, of a contract', 1, [entry('a')], false, undefined],
])('finds the entry of an auditor: %s', (_, status, auditVoList, isCustomer, found) => {
  expect(auditEntryOf({ status, auditVoList }, '7', isCustomer)?.approvalNodes).toBe(found)
})

it('returns the reason of the last rejection', () => {
  expect(rejectReason({ status: 4, auditVoList: [entry('a', 4), entry('b', 4), entry('c', 3)] })).toBe(
    '因为b',
  )
  expect(rejectReason({ status: 4, auditVoList: [] })).toBe('')
})

it('lets only the responsible user manage a customer, if approved or not audited', () => {
  const staff = (followUpPersonId: string, status: CrmAuditStatus) =>
    canManageCustomer({ followUpPersonId, status }, '7')
  expect(([0, 1, 2, 3, 4, 5] as const).filter(status => staff('7', status))).toEqual([0, 3])
  expect([staff('', 3), staff('8', 3)]).toEqual([false, false])
})
