import { expect, it } from 'vitest'
import type { SessionUser } from '@/api/records/session'
import { sumBills, projectActions, reportProblem, weightedProgress, toPlanTimes } from './rules'

it.each([
  ['its creator, not reviewed', { userType: '1,4', status: 1, createBy: 'me' }, {}, 1, '编辑 取消 删除'],
  ['the reviewer whose turn it is', { userType: '2', status: 1, createBy: 'other' }, {}, 1, '通过 驳回'],
  ['a creator who reviews', { userType: '2,4', status: 1, createBy: 'me' }, {}, 4, '通过 驳回'],
  [
    'a creator in the tab of managers',
    { userType: '1,2,4', status: 1, createBy: 'me' },
    {},
    2,
    '编辑 取消 删除',
  ],
  ['the general manager alone', { userType: '1', status: 1, createBy: 'other' }, {}, 1, ''],
  ['a reviewer, published', { userType: '2', status: 4, createBy: 'other' }, {}, 4, ''],
  ['its creator, published', { userType: '4', status: 4, createBy: 'me' }, {}, 3, '取消'],
  ['its creator, cancelled', { userType: '4', status: 5, createBy: 'me' }, {}, 1, '取消 删除'],
  ['an administrator', { userType: '', status: 0, createBy: 'other' }, { isAdmin: true }, 1, '取消 删除'],
  ['role 12, which is none', { userType: '12', status: 1, createBy: 'other' }, {}, 1, ''],
])('returns the actions for %s', (_, row, rights, tab, actions) => {
  expect(projectActions(row, { userId: 'me', ...rights } as SessionUser, tab).join(' ')).toBe(actions)
})

it.each([
  [[], 0],
  [[[50, 100]], 50],
  [
    [
      [100, 30],
      [0, 70],
    ],
    30,
  ],
  [
    [
      [100, 0],
      [0, 0],
    ],
    50,
  ],
  [
    [
      [100, 1],
      [100, 1],
      [0, 1],
    ],
    66.67,
  ],
  // Rounding errors must not change the sum.
  [
    [
      [100, 33.3],
      [100, 33.3],
      [100, 33.4],
    ],
    100,
  ],
])('calculates the progress of the steps %j', (steps, schedule) => {
  expect(
    weightedProgress((steps as [number, number][]).map(([schedule, weights]) => ({ schedule, weights }))),
  ).toBe(schedule)
})

it('adds up bills with texts as amounts', () => {
  const bill = { income: 0.1, expenditure: '120', workingHours: '', peopleNumber: '2' }
  expect(sumBills([bill, { ...bill, income: '0.2', workingHours: 7.5 }])).toEqual({
    income: 0.3,
    expenditure: 240,
    workingHours: 7.5,
    peopleNumber: 4,
  })
})

it.each([
  ['before its start', '2025-03-01', '2025-03-10', ['10天0时0分0秒', '0天0时0分0秒', '12天0时0分0秒', 1, 0]],
  ['in the middle', '2025-02-25', '2025-02-28', ['4天0时0分0秒', '2天0时0分0秒', '2天0时0分0秒', 1, 50]],
  ['overdue', '2025-02-23', '2025-02-25', ['3天0时0分0秒', '4天0时0分0秒', '1天0时0分0秒', 2, 100]],
  [
    'with an end before the start',
    '2025-03-05',
    '2025-02-27',
    ['0天0时0分0秒', '0天0时0分0秒', '1天0时0分0秒', 1, 0],
  ],
])('calculates the times of a plan %s', (_, start, end, times) => {
  const period = { startTime: `${start} 00:00:00`, endTime: `${end} 23:59:59` }
  expect(Object.values(toPlanTimes(period, new Date('2025-02-27T00:00').getTime()))).toEqual(times)
})

it.each([
  [{ schedule: 100, detail: '做完了', files: 0 }, '请上传附件'],
  [{ schedule: 100, detail: '', files: 1 }, ''],
  [{ schedule: 50, detail: '', files: 0 }, '凭证或者变更描述必须存在一样'],
  [{ schedule: 0, detail: '等待物料', files: 0 }, ''],
])('checks the report %j: "%s"', (report, problem) => {
  expect(reportProblem(report)).toBe(problem)
})
