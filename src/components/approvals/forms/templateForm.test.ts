// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { TemplateField, WorkflowDetails } from '@/api/records/approvals'
import { emptyFieldContent } from '../rules/fields'
import { toFormContent, loadTemplateValues, wholeHours } from './templateForm'

const field = (workflowTemplateFieldId: string, fieldType: TemplateField['fieldType'], fieldName = '') => ({
  workflowTemplateFieldId,
  fieldName,
  fieldType,
  isRequired: 0 as const,
})
const list = [
  field('item', 1, '物品'),
  field('deposit', 2, '定金金额'),
  field('amount', 2, '采购金额'),
  field('until', 3),
  field('offers', 4),
  field('period', 5),
  field('related', 6),
]

it('submits an empty form', async () => {
  const { workflowFieldContentBos, ...rest } = toFormContent(list, await loadTemplateValues(list))
  expect(rest).toEqual({ extendTitle: '' })
  expect(workflowFieldContentBos).toMatchObject([
    { ...emptyFieldContent, workflowTemplateFieldId: 'item' },
    { numberContent: 0 },
    { numberContent: 0 },
    { timeContent: null },
    { filePath: '' },
    { startTime: '', endTime: '' },
    {},
  ])
})

it('copies an earlier approval and submits the same values', async () => {
  const contents = [
    { textContent: '显示器' },
    { numberContent: 0 },
    { numberContent: 300.5 },
    { timeContent: '2025-03-03 09:00:00' },
    { filePath: '/f/1/%E6%8A%A5%E4%BB%B7%2C1.pdf,,/f/2/README' },
    { startTime: '2025-03-03 09:00:00', endTime: '2025-03-03 10:30:00', duration: 2 },
    { relationWorkflowId: '' },
  ]
  const fields = contents.map((content, index) => ({ ...emptyFieldContent, ...list[index], ...content }))
  const earlier = { mod: { extendTitle: '新显示器' }, fields } as unknown as WorkflowDetails

  const values = await loadTemplateValues(list, earlier)
  expect(values.fields.offers).toMatchObject([
    { name: '报价,1.pdf', type: 'pdf' },
    { name: 'README', type: '' },
  ])
  const { workflowFieldContentBos, ...rest } = toFormContent(list, values)
  expect(rest).toEqual({ extendTitle: '新显示器', extendAmountLabel: '采购金额', extendAmount: 300.5 })
  expect(workflowFieldContentBos).toMatchObject([
    ...contents.slice(0, 4),
    { filePath: '/f/1/%E6%8A%A5%E4%BB%B7%2C1.pdf,/f/2/README' },
    contents[5],
    {},
  ])
})

it('leaves a field empty if its type has changed', async () => {
  const fields = [{ ...emptyFieldContent, ...field('amount', 1), textContent: '三百' }]
  const earlier = { mod: {}, fields } as unknown as WorkflowDetails
  expect((await loadTemplateValues(list, earlier)).fields.amount).toBe('')
})

it('rounds hours up', () => {
  expect(wholeHours('2025-03-03 09:00:00', '2025-03-03 10:30:00')).toBe(2)
  expect(wholeHours('2025-03-03 09:00:00', '2025-03-03 09:00:00')).toBe(0)
  expect(wholeHours('', '2025-03-03 09:00:00')).toBe(0)
})
