import { expect, it } from 'vitest'
import { goalFigures, planDays, stepFigures } from './goals'

const now = new Date('2025-05-21T00:00').getTime()
const may = { startTime: '2025-05-01 00:00:00', endTime: '2025-05-31 00:00:00' }
const yuan = { basicGoalType: 2, goalUnit: '1' } as const

it.each([
  [may, 30],
  [{ ...may, endTime: '2025-05-31 23:59:59' }, 31],
  [{ ...may, endTime: '2025-04-29 00:00:00' }, -2],
  [{ ...may, endTime: '' }, 0],
])('counts the days of %o', (period, days) => expect(planDays(period)).toBe(days))

it.each([
  ['under way', {}, '400元，占比40% 600元，占比60% 剩余10天，占比33% 60元 40%/67% 60%'],
  [
    'exceeded',
    { targetPerformance: 1200 },
    '1200元，占比120% 超额完成200元 剩余10天，占比33% 0元 120%/67% 180%',
  ],
  [
    'in dollars',
    { goalUnit: '2', basicGoal: 1003 },
    '400美元，占比40% 603美元，占比60% 剩余10天，占比33% 60.3美元 40%/67% 60%',
  ],
  ['past its end', { endTime: '2025-05-20 12:00:00' }, '400元，占比40% 600元，占比60% 已过1天 - 40%/- 42%'],
  ['without an end', { endTime: '' }, '400元，占比40% 600元，占比60% - - 40%/- -'],
  [
    'without an amount',
    { basicGoal: 0, targetPerformance: 0 },
    '0元，占比- 0元，占比- 剩余10天，占比33% 0元 -/67% -',
  ],
])('calculates the figures of a goal: %s', (_, more, figures) => {
  const plan = { ...may, ...yuan, basicGoal: 1000, targetPerformance: 400, ...more }
  expect(Object.values(goalFigures(plan, now)).join(' ')).toBe(figures)
})

it.each([
  [200, 50, '25% 15元'],
  [3, 2, '66% 0元'],
  [200, 200, '100% 0元'],
  [200, 250, '100%(超额完成) 0元'],
])(
  'calculates the figures of a step: goal %d, reached %d',
  (performanceTargets, targetPerformance, figures) => {
    const step = { ...may, ...yuan, performanceTargets, targetPerformance }
    const { 完成率, 剩余每天需完成 } = stepFigures(step, now)
    expect(`${完成率} ${剩余每天需完成}`).toBe(figures)
  },
)
