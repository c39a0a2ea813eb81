import type { TodoStatus } from '../../src/api/records/todos'

interface State {
  status: TodoStatus
  schedule: number
}

/** Returns the status of an unfinished job: not started, or in progress. */
export const openStatus = ({ schedule }: Pick<State, 'schedule'>): TodoStatus => (schedule > 0 ? 2 : 1)

/** Unfinished jobs are overdue after their end. */
export const withOverdue = (status: TodoStatus, isOver: boolean): TodoStatus =>
  status <= 2 && isOver ? 5 : status

/** Returns the status after a receiver's report. Cancelled jobs stay cancelled. */
export function statusAfterReport(job: State, { status, schedule }: State, isOver: boolean): TodoStatus {
  if (job.status === 4) return 4
  if (status === 3 || schedule === 100) return 3
  return withOverdue(status === 2 ? 2 : openStatus({ schedule }), isOver)
}
