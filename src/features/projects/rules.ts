import type { PlanBill, PlanSums, PlanTimes, ProjectListRow } from '@/api/records/projects'
import type { SessionUser } from '@/api/records/session'
import { timeToDate, durationText } from '@/app/formatting/dates'
import { sumOfMoney } from '@/app/formatting/money'
import { isAdministrator } from '@/app/people/organization'

/** What phone and server share: states, sums, times, and who may do what. */

/** Of a project. Its status is the place in this list. */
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

/** The roles that people have in a project. */
export const roles = { manager: 1, reviewer: 2, copy: 3, creator: 4 } as const

export type ProjectAction = '通过' | '驳回' | '编辑' | '取消' | '删除'

/** What someone may do with a project, in the order of its buttons. `tab` is that of the list, 4 for reviewers. */
export function projectActions(
  { userType, status, createBy }: Pick<ProjectListRow, 'userType' | 'status' | 'createBy'>,
  user: SessionUser,
  tab = 1,
): ProjectAction[] {
  const has = (role: number) => userType.split(',').includes(String(role))
  const isSubmitted = status === 1
  const isCreator = createBy === user.userId
  const decides = has(roles.reviewer) && isSubmitted && (tab === 1 || tab === 4)
  const owns = (isCreator || isAdministrator(user)) && tab !== 4
  const allowed: Record<ProjectAction, boolean> = {
    通过: decides,
    驳回: decides,
    编辑: (has(roles.manager) || has(roles.creator)) && isSubmitted && isCreator && tab !== 4,
    取消: owns,
    删除: owns && [0, 1, 5].includes(status),
  }
  return (Object.keys(allowed) as ProjectAction[]).filter(action => allowed[action])
}

/** Work goes on once a project is published; for money also when its steps are done. */
export const acceptsReports = ({ status, basicGoalType }: { status: number; basicGoalType: number }) =>
  status === 4 || (basicGoalType === 2 && status === 6)

/** Of a step: 1 not begun, 2 underway, 3 done. */
export const stepStatus = (schedule: number) => (schedule >= 100 ? 3 : schedule > 0 ? 2 : 1)
const stepStates = [
  { label: '未开始', color: '#888888' },
  { label: '进行中', color: '#208EFE' },
  { label: '已完成', color: '#4CD964' },
]
export const stepStatusChip = (status: number) => stepStates[status - 1]

/** What a report on a step lacks, if anything. */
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

const percent = (share: number) => Math.round(share * 10_000) / 100

/** How far a project is: the mean of its steps by their weights. Without any weight all count the same. */
export function weightedProgress(steps: { schedule: number; weights: number }[]) {
  const total = steps.reduce((sum, { weights }) => sum + weights, 0)
  const weightOf = ({ weights }: { weights: number }) => (total ? weights / total : 1 / steps.length)
  return percent(steps.reduce((sum, step) => sum + (step.schedule / 100) * weightOf(step), 0))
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

/** What there is to say of a plan's time. Its last second counts, and an end before the start is a plan of no length. */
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
    timePercent: percent(Math.min(Math.max(elapsed, 0), 1)),
  }
}

/** What the time to the end is called. */
export const leftLabel = ({ isOverdue }: { isOverdue: 1 | 2 }) => (isOverdue === 1 ? '剩余时间' : '已逾期')
