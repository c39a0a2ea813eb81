import type { ProjectPlan, ProjectSubPlan } from '@/api/records/projects'
import { timeToDate } from '@/app/formatting/dates'
import { roundToCents } from '@/app/formatting/money'
import { labelOf } from '@/app/formatting/values'

const amountUnitOptions = [
  { value: '1', label: '元' },
  { value: '2', label: '美元' },
  { value: '3', label: '欧元' },
  { value: '4', label: '日元' },
]

/** Currency of a goal. Empty for plans without a revenue goal. */
export const unitOf = ({ basicGoalType, goalUnit }: Pick<ProjectPlan, 'basicGoalType' | 'goalUnit'>) =>
  basicGoalType === 2 ? labelOf(amountUnitOptions, goalUnit) : ''

/** "12元", or "-" for 0. */
export const yuanOrDash = (amount: number) => (amount ? `${amount}元` : '-')

interface Period {
  startTime: string
  endTime: string
}

const toDays = (duration: number) => Math.ceil(Math.trunc(duration / 1000) / 86_400)

/** Duration of a plan in days, or 0 if the dates are invalid. */
export function planDays({ startTime, endTime }: Period) {
  const [start, end] = [startTime, endTime].map(time => timeToDate(time)?.getTime())
  return toDays((end ?? NaN) - (start ?? NaN)) || 0
}

/** Negative after the end. Undefined if the dates are invalid. */
function remainingDays({ startTime, endTime }: Period, now: number) {
  const left = (timeToDate(endTime)?.getTime() ?? NaN) - now
  if (!startTime || Number.isNaN(left)) return
  return left < 0 ? -toDays(-left) : toDays(left)
}

const percentText = (share: number) => (Number.isFinite(share) ? `${Math.round(share * 100)}%` : '-')

type Goal = Period & Pick<ProjectPlan, 'basicGoalType' | 'goalUnit' | 'basicGoal' | 'targetPerformance'>

/** Progress of a revenue goal, compared with the elapsed time. */
export function goalFigures(plan: Goal, now: number) {
  const { basicGoal: goal, targetPerformance: reached } = plan
  const unit = unitOf(plan)
  const total = planDays(plan)
  const days = remainingDays(plan, now)
  const missing = roundToCents(goal - reached)
  const isOpen = days !== undefined && days > 0
  const elapsed = days === undefined ? NaN : (total - Math.abs(days)) / total
  return {
    已完成业绩: `${reached}${unit}，占比${percentText(reached / goal)}`,
    剩余业绩:
      missing < 0 ? `超额完成${-missing}${unit}` : `${missing}${unit}，占比${percentText(missing / goal)}`,
    剩余时间:
      days === undefined
        ? '-'
        : days < 0
          ? `已过${-days}天`
          : `剩余${days}天${isOpen ? `，占比${percentText(days / total)}` : ''}`,
    剩余业绩平均每天: isOpen ? `${roundToCents(Math.max(missing, 0) / days)}${unit}` : '-',
    '目标、时间完成率': `${percentText(reached / goal)}/${isOpen ? percentText(elapsed) : '-'}`,
    单位时间进度超计划: elapsed > 0 ? percentText(reached / goal / elapsed) : '-',
  }
}

export function stepFigures(
  step: Period &
    Pick<ProjectSubPlan, 'basicGoalType' | 'goalUnit' | 'performanceTargets' | 'targetPerformance'>,
  now: number,
) {
  const { performanceTargets: goal, targetPerformance: reached } = step
  const unit = unitOf(step)
  const days = remainingDays(step, now)
  return {
    目标业绩: `${goal} ${unit}`,
    已完成: `${reached} ${unit}`,
    完成率: reached > goal ? '100%(超额完成)' : `${Math.floor((reached / goal) * 100)}%`,
    剩余每天需完成:
      days === undefined ? '-' : `${days > 0 ? Math.max(Math.round((goal - reached) / days), 0) : 0}${unit}`,
  }
}
