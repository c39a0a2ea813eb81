import type { TodoStatus } from '../../src/api/records/todos'

interface State {
  status: TodoStatus
  schedule: number
}

/** What a job is that goes on: not begun, or underway. */
export const takenUp = ({ schedule }: Pick<State, 'schedule'>): TodoStatus => (schedule > 0 ? 2 : 1)

/** Past its end, what is not done is overdue. */
export const settled = (status: TodoStatus, isOver: boolean): TodoStatus =>
  status <= 2 && isOver ? 5 : status

/** The status of a job after its receiver has reported. A cancelled one stays so. */
export function reported(job: State, { status, schedule }: State, isOver: boolean): TodoStatus {
  if (job.status === 4) return 4
  if (status === 3 || schedule === 100) return 3
  return settled(status === 2 ? 2 : takenUp({ schedule }), isOver)
}
