import { expect, it } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import { answerText } from '../answerTables'
import { toReceivers, formRules } from './reportForm'

const person = (id: string, parentId?: string) =>
  ({ id, name: id, type: 3, code: `CG-${id}`, parentId }) as OrganizationNode
const tree = [
  {
    id: 'company',
    name: '晨光科技',
    type: 1,
    code: 'CG',
    sysDeptInfo: [
      person('A', 'company'),
      {
        id: 'sales',
        name: '市场部',
        type: 2,
        code: 'sales',
        sysDeptInfo: [person('B', 'sales'), person('C')],
      },
    ],
  },
] as OrganizationNode[]

it('sends recipients with their department, in the order of the company', () => {
  expect(toReceivers(tree, ['C', 'gone', 'sales', 'A'])).toEqual([
    ['company', 'company', 'A'],
    ['sales', 'sales', 'C'],
  ])
})

it.each([
  ['三个字', false],
  ['四个字的', true],
  ['字'.repeat(25), true],
  ['字'.repeat(26), false],
])('checks the title %s: %s', (title, isRight) => {
  expect(formRules.title[1].validator!(title, {})).toBe(isRight)
})

it.each([
  ['"正常"', '正常'],
  ['["开发","测试"]', '开发,测试'],
  ['""', ''],
  ['[]', ''],
  [undefined, ''],
])('formats the answer %s as "%s"', (result, text) => {
  expect(answerText(result)).toBe(text)
})
