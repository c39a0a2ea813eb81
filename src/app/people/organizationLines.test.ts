import { expect, it } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import { organizationLines } from './organizationLines'

const person = (id: string): OrganizationNode => ({ id, name: id, code: `C-${id}`, type: 3 })
const unit = (id: string, ...sysDeptInfo: OrganizationNode[]): OrganizationNode => ({
  id,
  name: id,
  code: id,
  type: 2,
  sysDeptInfo,
})
const tree = [unit('company', person('boss'), unit('sales', unit('east', person('ann'))), unit('empty'))]

it.each([
  ['all open', [], ['company 2', 'boss 1', 'sales 1', 'east 1', 'ann 1', 'empty 0']],
  ['a unit closed', ['sales'], ['company 2', 'boss 1', 'sales 1', 'empty 0']],
  ['everything closed', ['company'], ['company 2']],
])('lists the visible rows: %s', (_, closed: string[], lines) => {
  expect(
    organizationLines(tree, ({ id }) => !closed.includes(id)).map(({ node, size }) => `${node.id} ${size}`),
  ).toEqual(lines)
})
