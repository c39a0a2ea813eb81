import { expect, it } from 'vitest'
import { jsonField, labelOf, pathToNode } from './values'

it.each([
  [labelOf([{ value: 1, label: 'A' }], '1'), 'A'],
  [labelOf([{ value: 0, label: 'A' }], ''), ''],
  [labelOf([{ id: 2 }], 2, { status: 'id', label: 'name' }), ''],
  [jsonField([]), '[]'],
  [jsonField(''), null],
  [jsonField('kept'), 'kept'],
  [jsonField('[1]', 'parse'), [1]],
  [jsonField('{half', 'parse'), null],
])('finds labels and converts JSON fields: %j', (value, expected) => expect(value).toEqual(expected))

it('finds the first path to an id', () => {
  const tree = [
    { id: 1, name: 'A', child: [{ id: 2, name: 'B', child: [] }] },
    { id: 3, name: 'C', child: [{ id: 2, name: 'D' }] },
  ]
  expect(pathToNode(2, tree)).toMatchObject({ ids: [1, 2], nameList: ['A', 'B'] })
  expect(pathToNode('2', tree)).toEqual({ ids: [], nameList: [], list: [] })
})
