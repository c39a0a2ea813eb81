import type { CrmAuditNode, CrmAuditStatus } from '@/api/records/crm'
import { looselyEqual } from '@/app/formatting/values'

/**
 * Whether a user can add records on a customer's page, and edit contacts, follow-ups and intended products there.
 * Only the responsible user can, if the customer is approved or needs no audit.
 */
export const canManageCustomer = (
  { followUpPersonId, status }: { followUpPersonId?: string; status: CrmAuditStatus },
  userId: string,
) => !!followUpPersonId && looselyEqual(followUpPersonId, userId) && (status === 0 || status === 3)

/** For customers, contracts, quotations and orders. */
export const crmAuditStatusList = [
  { value: 0, label: '无需审核', color: '#06AE57' },
  { value: 1, label: '待审核', color: '#B8741A' },
  { value: 2, label: '审核中', color: '#00BFFF' },
  { value: 3, label: '审核通过', color: '#06AE57' },
  { value: 4, label: '驳回', color: '#DC143C' },
  { value: 5, label: '已废弃', color: '#778899' },
]

export interface Audited {
  status: CrmAuditStatus
  auditVoList?: CrmAuditNode[] | null
}

/** Returns the audit entry for the user's pending decision. */
export function auditEntryOf(
  { status, auditVoList }: Audited,
  userId: string,
  /** For customers, entries without a status are pending, too. */
  isCustomer = false,
) {
  if (status !== 1 && status !== 2) return
  return auditVoList?.find(
    ({ approvalPersonId, approvalStatus }) =>
      looselyEqual(approvalPersonId, userId) && (approvalStatus === 1 || (isCustomer && !approvalStatus)),
  )
}

/** Contracts and quotations can be edited until the first decision of an auditor. */
export const mayEdit = ({ canChange, status }: { canChange: boolean; status: CrmAuditStatus }) =>
  canChange && status <= 1

export const rejectReason = ({ auditVoList }: Audited) =>
  auditVoList?.findLast(({ approvalStatus }) => approvalStatus === 4)?.remark ?? ''

export function periodProblem({ startTime, endTime }: { startTime: string; endTime: string }) {
  if (!startTime || !endTime) return '请选择开始时间和结束时间'
  return endTime < startTime ? '开始时间必须小于结束时间' : ''
}
