// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import type { PeriodicTask } from '@/api/records/periodicTasks'
import { formToTask, toRecipients, recurrenceProblem, blankTask, taskToForm, pruneTree } from './taskForm'

const form = blankTask(new Date(2024, 2, 5, 14, 30, 25).getTime())
const stored = {
  ...form,
  periodicTaskId: '7',
  remindedType: 2,
  remindedCompanies: [],
  remindedDepts: [{ deptId: '3', deptName: '研发中心' }],
  remindedUsers: [],
} as unknown as PeriodicTask

it('sends a new task', () => {
  const reminded = [{ id: '1', name: '晨光科技' }]
  expect(formToTask({ ...form, reminded }, 2)).toMatchObject({
    status: 2,
    cronExpression: '2024-03-05 14:30:00',
    remindMethod: '1',
    remindedCompanies: [{ companyId: '1' }],
    remindedDepts: [],
    remindedUserNames: '晨光科技',
    isSchedule: '0',
    annex: '[]',
  })
})

it.each([
  ['1,2', '99', '[{"url":"/files/a.pdf"}]', { isSchedule: '99' }],
  ['', '', '', { isSchedule: '', annex: '[]' }],
])(
  'converts a stored task to a form and back: methods "%s", schedule "%s"',
  (remindMethod, scheduleId, annex, changed) => {
    const task = { ...stored, remindMethod, scheduleId, annex }
    expect(formToTask(taskToForm(task), 0)).toMatchObject({
      ...{ periodicTaskId: '7', remindMethod, annex, remindedUserNames: '研发中心' },
      remindedDepts: [{ deptId: '3', periodicTaskId: '7' }],
      ...changed,
    })
  },
)

it('offers and returns only companies, departments or members', () => {
  const person = (id: string) => ({ id, name: id, type: 3 }) as OrganizationNode
  const group = { id: 'g', name: '客户端组', type: 2, code: 'g', sysDeptInfo: [person('p')] } as const
  const department = { id: 'd', name: '研发中心', type: 2, code: 'd', sysDeptInfo: [group] } as const
  const tree: OrganizationNode[] = [
    {
      id: 'c',
      name: '晨光科技',
      type: 1,
      code: 'c',
      sysDeptInfo: [person('boss'), { ...department }],
    } as never,
  ]
  const [company] = pruneTree(2, tree)
  expect(company.sysDeptInfo!.map(({ id }) => id)).toEqual(['d'])
  expect(company.sysDeptInfo![0].sysDeptInfo![0].sysDeptInfo).toBeUndefined()
  expect(pruneTree(1, tree)[0].sysDeptInfo).toBeUndefined()
  expect(pruneTree(3, tree)).toMatchObject(tree)
  const ticked = [...tree, department as never, group as never, person('p')]
  expect(
    ([1, 2, 3] as const).map(type =>
      toRecipients(type, ticked)
        .map(({ id }) => id)
        .join(),
    ),
  ).toEqual(['c', 'd,g', 'p'])
})

it.each([
  [4, [7], '', ''],
  [4, [31], '', '请选择触发时间'],
  [3, [31], '', ''],
  [3, [], '', '请选择触发时间'],
  [2, [1], '', '请选择触发时间'],
  [1, [1], '一月', ''],
  [1, [1], '每个季度 - 第一个月', '请选择触发时间'],
] as const)('checks recurrence type %d with the days %j and the month "%s"', (...rhythm) => {
  const [timeType, list, month, problem] = rhythm
  expect(recurrenceProblem({ timeType, timeObj: { list: [...list], time: '09:00', month } })).toBe(problem)
})
