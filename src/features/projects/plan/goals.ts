import type { ProjectPlan, ProjectSubPlan } from '@/api/records/projects'
import { timeToDate } from '@/app/formatting/dates'
import { roundToCents } from '@/app/formatting/money'
import { labelOf } from '@/app/formatting/values'

/** What there is to say of a plan that is to bring in money. */

const amountUnitOptions = [
  { value: '1', label: '元' },
  { value: '2', label: '美元' },
  { value: '3', label: '欧元' },
  { value: '4', label: '日元' },
]

/** Of a goal's amounts; nothing for a plan that is not about money. */
export const unitOf = ({ basicGoalType, goalUnit }: Pick<ProjectPlan, 'basicGoalType' | 'goalUnit'>) =>
  basicGoalType === 2 ? labelOf(amountUnitOptions, goalUnit) : ''

/** "12元", or "-" for none. */
export const money = (amount: number) => (amount ? `${amount}元` : '-')

interface Period {
  startTime: string
  endTime: string
}

/** A part of a day counts as one. */
const daysOf = (duration: number) => Math.ceil(Math.trunc(duration / 1000) / 86_400)

/** How many days a plan takes; 0 when that can't be told. */
export function planDays({ startTime, endTime }: Period) {
  const [start, end] = [startTime, endTime].map(time => timeToDate(time)?.getTime())
  return daysOf((end ?? NaN) - (start ?? NaN)) || 0
}

/** How many days are left, below 0 when the end is past; nothing when that can't be told. */
function remainingDays({ startTime, endTime }: Period, now: number) {
  const left = (timeToDate(endTime)?.getTime() ?? NaN) - now
  if (!startTime || Number.isNaN(left)) return
  return left < 0 ? -daysOf(-left) : daysOf(left)
}

const percent = (share: number) => (Number.isFinite(share) ? `${Math.round(share * 100)}%` : '-')

type Goal = Period & Pick<ProjectPlan, 'basicGoalType' | 'goalUnit' | 'basicGoal' | 'targetPerformance'>

/** How far the goal is, and whether the time suffices. */
export function goalFigures(plan: Goal, now: number) {
  const { basicGoal: goal, targetPerformance: reached } = plan
  const unit = unitOf(plan)
  const total = planDays(plan)
  const days = remainingDays(plan, now)
  const missing = roundToCents(goal - reached)
  const isOpen = days !== undefined && days > 0
  const elapsed = days === undefined ? NaN : (total - Math.abs(days)) / total
  return {
    已完成业绩: `${reached}${unit}，占比${percent(reached / goal)}`,
    剩余业绩:
      missing < 0 ? `超额完成${-missing}${unit}` : `${missing}${unit}，占比${percent(missing / goal)}`,
    剩余时间:
      days === undefined
        ? '-'
        : days < 0
          ? `已过${-days}天`
          : `剩余${days}天${isOpen ? `，占比${percent(days / total)}` : ''}`,
    剩余业绩平均每天: isOpen ? `${roundToCents(Math.max(missing, 0) / days)}${unit}` : '-',
    '目标、时间完成率': `${percent(reached / goal)}/${isOpen ? percent(elapsed) : '-'}`,
    单位时间进度超计划: elapsed > 0 ? percent(reached / goal / elapsed) : '-',
  }
}

/** The same for one step. */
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
