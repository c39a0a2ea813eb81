import type { ApprovalStatus } from '@/api/records/approvals'

export type ApprovalAction = 'withdraw' | 'decide' | 'delete'

/** What someone may do with an approval now. `approver` is who decides at its current step. */
export function approvalActions(
  {
    status,
    detailSort,
    sponsor,
    approver,
  }: { status: ApprovalStatus; detailSort: number; sponsor: string; approver?: string },
  me: string,
) {
  const actions: Record<ApprovalAction, boolean> = {
    withdraw: status === 1 && detailSort === 1 && sponsor === me,
    decide: status === 1 && approver === me,
    delete: status > 2 && sponsor === me,
  }
  return (Object.keys(actions) as ApprovalAction[]).filter(action => actions[action])
}
