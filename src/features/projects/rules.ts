import type { PlanBill, PlanSums, PlanTimes, ProjectListRow } from '@/api/records/projects'
import type { SessionUser } from '@/api/records/session'
import { timeToDate, durationText } from '@/app/formatting/dates'
import { sumOfMoney } from '@/app/formatting/money'
import { isAdministrator } from '@/app/people/organization'

/** Used by app and server: statuses, totals, times and permissions. */

/** The position in this list is the status of a project. */
export const projectStatusChips = [
  { label: '已暂存', color: '#FEAC48' },
  { label: '已提交', color: '#5B79A1' },
  { label: '审核成功', color: '#32C9BC' },
  { label: '审核失败', color: '#FE7E65' },
  { label: '已发布', color: '#8295F3' },
  { label: '已取消', color: '#A1B5D1' },
  { label: '已完成', color: '#3D82FF' },
  { label: '已复核', color: '#21C783' },
]

export const roles = { manager: 1, reviewer: 2, copy: 3, creator: 4 } as const

export type ProjectAction = '通过' | '驳回' | '编辑' | '取消' | '删除'

/** Returns the permitted actions, in the order of the buttons. Tab 4 of the list only permits reviews. */
export function projectActions(
  { userType, status, createBy }: Pick<ProjectListRow, 'userType' | 'status' | 'createBy'>,
  user: SessionUser,
  tab = 1,
): ProjectAction[] {
  const has = (role: number) => userType.split(',').includes(String(role))
  const isSubmitted = status === 1
  const isCreator = createBy === user.userId
  const canDecide = has(roles.reviewer) && isSubmitted && (tab === 1 || tab === 4)
  const canManage = (isCreator || isAdministrator(user)) && tab !== 4
  const allowed: Record<ProjectAction, boolean> = {
    通过: canDecide,
    驳回: canDecide,
    编辑: (has(roles.manager) || has(roles.creator)) && isSubmitted && isCreator && tab !== 4,
    取消: canManage,
    删除: canManage && [0, 1, 5].includes(status),
  }
  return (Object.keys(allowed) as ProjectAction[]).filter(action => allowed[action])
}

/** Published projects accept reports. Those with a revenue goal accept them even after all steps are done. */
export const acceptsReports = ({ status, basicGoalType }: { status: number; basicGoalType: number }) =>
  status === 4 || (basicGoalType === 2 && status === 6)

/** 1: not started, 2: in progress, 3: done. */
export const stepStatus = (schedule: number) => (schedule >= 100 ? 3 : schedule > 0 ? 2 : 1)
const stepStatusChips = [
  { label: '未开始', color: '#888888' },
  { label: '进行中', color: '#208EFE' },
  { label: '已完成', color: '#4CD964' },
]
export const stepStatusChip = (status: number) => stepStatusChips[status - 1]

export function reportProblem({
  schedule,
  detail,
  files,
}: {
  schedule: number
  detail: string
  files: number
}) {
  if (schedule === 100 && !files) return '请上传附件'
  return detail || files ? '' : '凭证或者变更描述必须存在一样'
}

const toPercent = (share: number) => Math.round(share * 10_000) / 100

/** Average progress of the steps by weight. If all weights are 0, all steps count the same. */
export function weightedProgress(steps: { schedule: number; weights: number }[]) {
  const total = steps.reduce((sum, { weights }) => sum + weights, 0)
  const weightOf = ({ weights }: { weights: number }) => (total ? weights / total : 1 / steps.length)
  return toPercent(steps.reduce((sum, step) => sum + (step.schedule / 100) * weightOf(step), 0))
}

export const sumBills = (bills: Pick<PlanBill, keyof PlanSums>[]): PlanSums => {
  const sum = (field: keyof PlanSums) => sumOfMoney(bills.map(bill => bill[field]))
  return {
    income: sum('income'),
    expenditure: sum('expenditure'),
    workingHours: sum('workingHours'),
    peopleNumber: sum('peopleNumber'),
  }
}

interface Period {
  startTime: string
  endTime: string
}

/** `endTime` is the last second of the period. If it is before the start, the duration is 0. */
export function toPlanTimes(
  { startTime, endTime }: Period,
  now: number,
): PlanTimes & { isOverdue: 1 | 2; timePercent: number } {
  const start = timeToDate(startTime)?.getTime() ?? now
  const end = (timeToDate(endTime)?.getTime() ?? now) + 1000
  const elapsed = end > start ? (now - start) / (end - start) : Number(now >= end)
  return {
    distanceTime: durationText(end - start),
    startTimeDuration: durationText(now - start),
    endTimeDuration: durationText(Math.abs(end - now)),
    isOverdue: now < end ? 1 : 2,
    timePercent: toPercent(Math.min(Math.max(elapsed, 0), 1)),
  }
}

export const remainingTimeLabel = ({ isOverdue }: { isOverdue: 1 | 2 }) =>
  isOverdue === 1 ? '剩余时间' : '已逾期'
