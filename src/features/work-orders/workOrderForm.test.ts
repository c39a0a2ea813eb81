import { expect, it } from 'vitest'
import { repetitionProblem } from './rules'
import { blankWorkOrder, type WorkOrderForm, formToWorkOrder } from './workOrderForm'

const weekly = { isRepetition: 2, timeType: 2, repetitionStartWeekday: 1, repetitionEndWeekday: 3 } as const
const monthly = { isRepetition: 2, timeType: 3, repetitionStartDate: 30, repetitionEndDate: 32 } as const
const all = { ...monthly, repetitionStartWeekday: 1, repetitionEndWeekday: 3 } as const

it.each<[what: string, form: Partial<WorkOrderForm>, fields: object]>([
  ['once', { ...all, isRepetition: 1 }, { timeType: 3 }],
  [
    'daily',
    { ...all, timeType: 1 },
    { repetitionStartTime: '08:00', repetitionEndTime: '18:00', skipDayOfWeek: '6,7' },
  ],
  [
    'weekly',
    { ...all, timeType: 2 },
    {
      repetitionStartTime: '08:00',
      repetitionEndTime: '18:00',
      repetitionStartWeekday: 1,
      repetitionEndWeekday: 3,
    },
  ],
  [
    'monthly',
    all,
    {
      repetitionStartTime: '08:00',
      repetitionEndTime: '18:00',
      repetitionStartDate: 30,
      repetitionEndDate: 32,
    },
  ],
])('sends the fields for repeating %s, and clears the others', (_, form, fields) => {
  expect(formToWorkOrder({ ...blankWorkOrder(), ...form })).toMatchObject({
    repetitionStartTime: '',
    repetitionEndTime: '',
    skipDayOfWeek: '',
    repetitionStartWeekday: '',
    repetitionEndWeekday: '',
    repetitionStartDate: '',
    repetitionEndDate: '',
    ...fields,
  })
})

it('distinguishes people who were never selected from removed ones', () => {
  const sent = formToWorkOrder({ ...blankWorkOrder(), principal: ['12', '15'] })
  expect(sent).toMatchObject({ principal: '12,15', attachment: null, cooperativeFile: null })
  expect(sent).not.toHaveProperty('carbon')
  expect(formToWorkOrder({ ...blankWorkOrder(), carbon: [] })).toHaveProperty('carbon', '')
})

it.each<[form: Partial<WorkOrderForm>, problem: string]>([
  [{ ...weekly, isRepetition: 1, repetitionStartTime: '' }, ''],
  [{ isRepetition: 2, repetitionStartTime: '' }, '请选择每天重复时间'],
  [{ isRepetition: 2, repetitionEndTime: '' }, ''],
  [weekly, ''],
  [{ ...weekly, repetitionEndWeekday: '' }, '请选择每周重复时间'],
  [{ ...monthly, repetitionEndTime: '' }, '请选择每月重复时间'],
])('checks the repetition %j: "%s"', (form, problem) => {
  expect(repetitionProblem({ ...blankWorkOrder(), ...form })).toBe(problem)
})
