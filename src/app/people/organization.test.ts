import { expect, it } from 'vitest'
import type { OrganizationNode } from '@/api/records/people'
import { codeToId, matchesName, pathToId, peopleOf } from './organization'

const person = (id: string, name: string, pinyin?: string): OrganizationNode => ({
  id,
  name,
  pinyin,
  type: 3,
  code: `CG-${id}`,
})
const group = (id: string, sysDeptInfo: OrganizationNode[]): OrganizationNode => ({
  id,
  name: id,
  type: 2,
  code: id,
  sysDeptInfo,
})

const ana = person('1', '周 安', 'zhou an')
const tree = [
  group('company', [
    ana,
    group('development', [person('2', '陈一诺'), group('clients', [person('3', '赵子轩'), ana])]),
    group('empty', []),
  ]),
]

it('finds people at any depth', () => {
  expect(peopleOf(tree).map(({ id }) => id)).toEqual(['1', '2', '3'])
  expect(pathToId(tree, '3').map(({ id }) => id)).toEqual(['company', 'development', 'clients', '3'])
  expect(codeToId(tree, 'CG-3')).toBe('3')
  expect([codeToId(tree, 'HC-9'), ...pathToId(tree, '9')]).toEqual([''])
  expect(peopleOf(tree).filter(matchesName('ZhouA'))).toEqual([ana])
})
