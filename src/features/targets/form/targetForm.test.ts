// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { TargetPlanV2 } from '@/api/records/targets'
import { blankTarget, blankSubtarget, convertAmounts, formToRequest, targetToForm } from './targetForm'

const target = {
  targetPlanId: '1',
  parentId: '',
  status: 2,
  title: '上线',
  targetAmount: 90,
  sprintAmount: 100,
  dareAmount: 110.5,
  amountUnit: 5,
  amountProportion: 100,
  headUserId: 'lin',
  startTime: '2025-03-01 00:00:00',
  endTime: '2025-03-31 23:59:59',
  content: '<p>三月</p>',
  annex: '',
  createSubtarget: 1,
  isNeedCheck: 2,
} as TargetPlanV2
const part = { ...target, targetPlanId: '2', parentId: '1', content: '', headUserId: 'gone' }

it('sends no changes if the user has made none', () => {
  const { loaded, ...request } = formToRequest(
    targetToForm({ ...target, subTargetPlans: [part] }, () => true),
  )
  expect(request).toEqual(loaded)
  expect(request).toMatchObject({
    startTime: '2025-03-01 00:00:00',
    endTime: '2025-03-31 23:59:59',
    dareAmount: '110.5',
  })
  expect(request.subTargetPlans).toMatchObject([{ targetPlanId: '2', content: '<p>三月</p>' }])
})

it('removes responsible people who have left, except those defined by the parent target', () => {
  const isHere = (userId: string) => userId !== 'gone'
  const form = targetToForm({ ...target, subTargetPlans: [part] }, isHere)
  expect([form.headUserId, form.parts.list[0].headUserId]).toEqual(['lin', ''])
  expect(targetToForm(part, isHere).headUserId).toBe('gone')
})

it('fills in missing days of subtargets, and omits subtargets if the target is not broken down', () => {
  const form = { ...blankTarget(), startTime: '2025-03-01', endTime: '2025-03-31' }
  form.parts.list = [{ ...blankSubtarget(form), startTime: '', endTime: '2025-03-05' }]
  expect(formToRequest(form).subTargetPlans).toMatchObject([
    { startTime: '2025-03-01 00:00:00', endTime: '2025-03-05 23:59:59' },
  ])
  expect(formToRequest({ ...form, createSubtarget: 0 }).subTargetPlans).toEqual([])
})

it.each([
  ['targetAmount', '100', ['100', '200.00', '33.33']],
  ['amountProportion', '25', ['75.00', '150.00', '25']],
] as const)(
  'calculates a subtarget from its own %s when the parent target changes',
  (typed, value, expected) => {
    const above = { ...blankTarget(), targetAmount: '200', sprintAmount: '400', dareAmount: '600' }
    const part = { ...blankSubtarget(above), [typed]: value, typed }
    convertAmounts(part, above)
    convertAmounts(part, { ...above, targetAmount: '300', sprintAmount: '600' })
    expect([part.targetAmount, part.sprintAmount, part.amountProportion]).toEqual(expected)
  },
)
