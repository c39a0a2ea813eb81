import type {
  Repetition,
  WorkOrderDetail,
  WorkOrderPrincipal,
  WorkOrderStatusCounts,
} from '@/api/records/workOrders'
import { looselyEqual } from '@/app/formatting/values'

/** Used by app and server: statuses, permissions and checks of the form. */

/** In the order of the tabs. */
export const statusTabs = [
  { label: '已逾期', value: 6 },
  { label: '进行中', value: 2 },
  { label: '未开始', value: 1 },
  { label: '已完成', value: 3 },
  { label: '已复核', value: 4 },
  { label: '已取消', value: 5 },
] as const

export type StatusCountField = Exclude<keyof WorkOrderStatusCounts, 'total'>

/** Fields with the number of work orders, by status. */
export const statusCountFields: Record<number, StatusCountField> = {
  1: 'notStart',
  2: 'underway',
  3: 'completed',
  4: 'scored',
  5: 'canceled',
  6: 'overdue',
}

/** Not started, in progress or overdue. */
export const isOpen = (status: number) => [1, 2, 6].includes(Number(status))

/** Whether an assignee has reported progress. Text and files can't be changed after that. */
export const hasProgress = ({ workOrderDetailPrincipalVos: parts }: WorkOrderDetail) =>
  (parts ?? []).some(({ schedule }) => schedule > 0)

/** Actions for a whole work order, not for one assignee's part. */
export type WorkOrderAction =
  'addPerson' | 'keyPointsChange' | 'deleteWorkOrder' | 'transformWordOrder' | 'edit' | 'changePeriod'

export function workOrderActions(order: WorkOrderDetail, userId: string): WorkOrderAction[] {
  if (order.readOnly) return []
  const isInitiator = looselyEqual(order.initiator, userId)
  return allowedOf<WorkOrderAction>({
    addPerson: true,
    keyPointsChange: true,
    deleteWorkOrder: isInitiator,
    transformWordOrder: order.type !== 3,
    edit: isInitiator && order.type === 3 && !hasProgress(order),
    changePeriod:
      isInitiator && !!order.startTime && !!order.endTime && isOpen(order.status) && order.cycleUpdateNum < 2,
  })
}

/** Actions for one assignee's part, in the order of the buttons. */
export type PartAction =
  | 'transformWordOrder'
  | 'checkmark'
  | 'schedule'
  | 'comment'
  | 'transfer'
  | 'cancelWordOrder'
  | 'deletePerson'

export function partActions(
  { type, initiator, readOnly }: Pick<WorkOrderDetail, 'type' | 'initiator' | 'readOnly'>,
  { status, principal }: Pick<WorkOrderPrincipal, 'status' | 'principal'>,
  userId: string,
): PartAction[] {
  if (readOnly) return []
  const isInitiator = looselyEqual(initiator, userId)
  const isPrincipal = looselyEqual(principal, userId)
  return allowedOf<PartAction>({
    transformWordOrder: type !== 3,
    checkmark: isInitiator && Number(status) === 3,
    schedule: isPrincipal && isOpen(status) && type === 3,
    comment: true,
    transfer: (isInitiator || isPrincipal) && isOpen(status) && type !== 2,
    cancelWordOrder: isInitiator && isOpen(status),
    deletePerson: isInitiator,
  })
}

const allowedOf = <Action extends string>(allowed: Record<Action, boolean>) =>
  (Object.keys(allowed) as Action[]).filter(action => allowed[action])

export function repetitionProblem(form: Repetition & { isRepetition: number }) {
  if (form.isRepetition === 1) return ''
  const { repetitionStartTime, repetitionEndTime } = form
  if (form.timeType === 1) return repetitionStartTime ? '' : '请选择每天重复时间'
  const times = repetitionStartTime && repetitionEndTime
  if (form.timeType === 2)
    return times && form.repetitionStartWeekday && form.repetitionEndWeekday ? '' : '请选择每周重复时间'
  return times && form.repetitionStartDate && form.repetitionEndDate ? '' : '请选择每月重复时间'
}
