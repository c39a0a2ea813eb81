import type { TargetPlanV2 } from '@/api/records/targets'
import { timeToDate, durationText } from '@/app/formatting/dates'
import { labelOf, looselyEqual } from '@/app/formatting/values'
import { targetProgressValue, type Progress } from './amounts'

/** Statuses and permissions of targets, used by app and server. */

interface State {
  value: number | ''
  label: string
}
/** The first option is only for filters. */
export const targetStatusList: State[] = [
  { value: '', label: '全部' },
  { value: 1, label: '未开始' },
  { value: 2, label: '执行中' },
  { value: 3, label: '已达标' },
  { value: 4, label: '超额达标' },
  { value: 5, label: '未达标' },
  { value: 6, label: '取消' },
]
/** Colours by status, for targets and progress reports. */
const colors = ['#5AC4B2', '#5F9EFF', '#9FCEFF', '#AE9FFF', '#FF9F9F', '#FFD29F']
export const targetExecuteStatusList: State[] = [
  { value: '', label: '全部' },
  { value: 1, label: '待审核' },
  { value: 2, label: '已通过' },
  { value: 3, label: '驳回' },
]
/** For targets or, with `targetExecuteStatusList`, for progress reports. */
export const targetStatusChip = ({ status }: { status: number }, list = targetStatusList) => ({
  label: labelOf(list, status),
  color: colors[status - 1],
})

/** 4: exceeded, 3: reached, 0: neither. Independent of the date. */
export function reachedStatus(target: Progress & Pick<TargetPlanV2, 'targetAmount' | 'sprintAmount'>) {
  const progress = targetProgressValue(target)
  if (progress >= target.sprintAmount) return 4
  return progress > 0 && progress >= target.targetAmount ? 3 : 0
}

/** 1: before the start, 2: in progress, 5: after the end. `now` has the same format as the times. */
export function statusByTime(
  { startTime, endTime }: Pick<TargetPlanV2, 'startTime' | 'endTime'>,
  now: string,
) {
  if (now < startTime) return 1
  return now > endTime ? 5 : 2
}

/** Time until the start or end, or since the end. */
export function timeLeft({ startTime, endTime }: Pick<TargetPlanV2, 'startTime' | 'endTime'>, now: number) {
  const [start, end] = [startTime, endTime].map(time => timeToDate(time)!.getTime())
  if (now < start) return `距开始：${durationText(start - now)}`
  return end > now ? `距结束：${durationText(end - now)}` : `已超时：${durationText(now - end)}`
}

export type TargetAction = '编辑' | '进度更新' | '取消'

/** Returns the permitted actions, in the order of the buttons. */
export function targetActions(
  { status, headUserId, createUserId }: Pick<TargetPlanV2, 'status' | 'headUserId' | 'createUserId'>,
  userId: string,
): TargetAction[] {
  const isHead = looselyEqual(headUserId, userId)
  const isCancelled = status === 6
  const actions: [TargetAction, boolean][] = [
    ['编辑', !isCancelled && (isHead || looselyEqual(createUserId, userId))],
    ['进度更新', !isCancelled && isHead],
    ['取消', status === 1],
  ]
  return actions.filter(([, allowed]) => allowed).map(([name]) => name)
}

export type TargetField =
  | 'title'
  | 'targetAmount'
  | 'targetAmountNote'
  | 'sprintAmount'
  | 'sprintAmountNote'
  | 'dareAmount'
  | 'dareAmountNote'
  | 'amountUnit'
  | 'amountProportion'
  | 'headUserId'
  | 'startTime'
  | 'endTime'
  | 'content'
  | 'annex'
  | 'createSubtarget'
  | 'isNeedCheck'

const amountFields: TargetField[] = ['targetAmount', 'sprintAmount', 'dareAmount', 'amountUnit']
const fieldsSetByParent: TargetField[] = [
  ...(['title', 'headUserId', 'amountProportion', 'content', 'annex', 'startTime', 'endTime'] as const),
  ...(['targetAmountNote', 'sprintAmountNote', 'dareAmountNote'] as const),
]

/** Neither pending nor cancelled. Newly added subtargets have no status, and count as started. */
const hasBegun = ({ status }: { status?: number }) => status !== 1 && status !== 6

/** Returns the fields of a saved target that can't be changed. */
export function lockedFields(
  target: Pick<TargetPlanV2, 'parentId' | 'status'>,
  subTargets: { status?: number }[],
): ReadonlySet<TargetField> {
  return new Set<TargetField>([
    ...(target.parentId ? fieldsSetByParent : []),
    ...(hasBegun(target) && subTargets.some(hasBegun) ? amountFields : []),
    ...(target.parentId || target.status !== 1 ? (['createSubtarget', 'isNeedCheck'] as const) : []),
  ])
}

/** Returns the fields of a subtarget that can't be changed in the form of its parent. */
export const lockedSubtargetFields = ({ targetPlanId, status }: { targetPlanId?: string; status?: number }) =>
  new Set<TargetField>(
    targetPlanId && hasBegun({ status }) ? [...amountFields, 'amountProportion', 'createSubtarget'] : [],
  )
