import type { ApprovalStatus } from '@/api/records/approvals'

export type ApprovalAction = 'withdraw' | 'decide' | 'delete'

/** `approver` is the person who has to decide now. */
export function approvalActions(
  {
    status,
    detailSort,
    sponsor,
    approver,
  }: { status: ApprovalStatus; detailSort: number; sponsor: string; approver?: string },
  userId: string,
) {
  const actions: Record<ApprovalAction, boolean> = {
    withdraw: status === 1 && detailSort === 1 && sponsor === userId,
    decide: status === 1 && approver === userId,
    delete: status > 2 && sponsor === userId,
  }
  return (Object.keys(actions) as ApprovalAction[]).filter(action => actions[action])
}
