import { expect, it } from 'vitest'
import { amountsOf, periodOf, periodProblem } from './period'

it.each([
  ['2025-03-05 10:00:00', '2025-03-06 10:30:00', ['', '', '', 1, '']],
  ['2025-03-05 10:00:41', '2025-03-06 10:00:00', ['', '', '', 1, '']],
  ['2025-03-05 10:00:00', '2026-04-15 12:00:00', [1, 1, 2, 2, 2]],
  ['2025-03-05 10:00:00', '2025-03-05 10:00:00', ['', '', '', '', '']],
  ['2025-03-05 10:00:00', '2025-03-01 09:00:00', ['', '', '', '', '']],
  ['', '2025-03-05 10:00:00', ['', '', '', '', '']],
])('from "%s" to "%s" is %j', (startTime, endTime, amounts) => {
  expect(amountsOf({ startTime, endTime })).toEqual(amounts)
})

it('begins now if no start is set', () => {
  const now = new Date(2025, 2, 5, 9, 30, 41).getTime()
  expect(periodOf(['', '', 1, '', ''], '', now)).toEqual({
    startTime: '2025-03-05 09:30:00',
    endTime: '2025-03-12 09:30:00',
  })
  expect(periodOf(['', '', '', 1, 2], '2025-03-01 08:00:00', now)?.endTime).toBe('2025-03-02 10:00:00')
  expect(periodOf(['', '', '', 0, ''], '', now)).toBeUndefined()
})

it.each([
  ['2025-03-05 09:00:00', '2025-03-05 18:00:00', ''],
  ['2025-03-05 09:00:00', '2025-03-05 09:00:00', '开始时间大于结束时间'],
  ['2025-03-05 09:00:00', '2025-02-28 18:00:00', '开始时间大于结束时间'],
  ['2025-03-05 09:00:00', '', '请选择周期'],
])('period from %s to %s: "%s"', (startTime, endTime, problem) => {
  expect(periodProblem({ startTime, endTime })).toBe(problem)
})
