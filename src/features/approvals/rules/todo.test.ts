import { expect, it } from 'vitest'
import type { TodoTemplate } from '@/api/records/approvals'
import { todoDraft, toTodo } from './todo'

const template: TodoTemplate = {
  agencyjobTag: '105',
  agencyjobContent: '整理合同',
  principal: 1,
  startTimeOption: 1,
  startTimeUtil: 0,
  startTimeVaule: 0,
  endTimeUtil: 4,
  endTimeVaule: 1,
}
const mod = {
  createTime: '2024-03-01 09:30:00',
  createBy: '行政部',
  workflowTemplateName: '请假',
  sponsor: 'sponsor',
}

it.each<[Partial<TodoTemplate>, string, string]>([
  [{}, '2024-03-01 09:30:00', '2024-03-31 09:30:00'],
  [{ startTimeOption: 2, startTimeUtil: 2, startTimeVaule: 1 }, '2024-03-02 09:30:00', '2024-03-31 09:30:00'],
  [{ startTimeOption: 2, endTimeVaule: 0 }, '', ''],
])('calculates the period from %j', (times, startTime, endTime) => {
  expect(todoDraft({ ...template, ...times }, mod)).toMatchObject({ startTime, endTime })
})

it('creates a to-do that names its origin, for the approver or the initiator', () => {
  const make = (principal: 1 | 2) =>
    toTodo(todoDraft(template, mod), { principal }, mod, { approver: 'approver' })
  expect(make(1)).toMatchObject({
    description: '整理合同 来自行政部于2024-03-01 09:30:00发起的工作流：《请假》',
    demandStartTime: '2024-03-01 09:30',
    sender: 'sponsor',
    reciever: 'approver',
  })
  expect(make(2).reciever).toBe('sponsor')
})
