import { expect, it } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import { selectedNodes } from './selectedNodes'

const node = (id: string, type: number, sysDeptInfo?: object[]) =>
  ({ id, type, sysDeptInfo }) as OrganizationNode
const tree = [
  node('company', 1, [
    node('boss', 3),
    node('sales', 2, [node('a', 3), node('south', 2, [node('b', 3)])]),
    node('empty', 2),
  ]),
]

it.each([
  ['a', 'a'],
  ['b', 'south b'],
  ['b a', 'sales a south b'],
  ['boss a b', 'company boss sales a south b'],
])('returns for the selection "%s": %s', (chosen, ticked) => {
  expect(selectedNodes(tree, new Set(chosen.split(' '))).join(' ')).toBe(ticked)
})
