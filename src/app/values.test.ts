import { expect, it } from 'vitest'
import { fileJson, foramtDict, idToIds } from './values'

it.each([
  [foramtDict([{ value: 1, label: 'A' }], '1'), 'A'],
  [foramtDict([{ value: 0, label: 'A' }], ''), ''],
  [foramtDict([{ id: 2 }], 2, { status: 'id', label: 'name' }), ''],
  [fileJson([]), '[]'],
  [fileJson(''), null],
  [fileJson('kept'), 'kept'],
  [fileJson('[1]', 'parse'), [1]],
  [fileJson('{half', 'parse'), null],
])('gives %j', (value, expected) => expect(value).toEqual(expected))

it('finds the first way to an id', () => {
  const tree = [
    { id: 1, name: 'A', child: [{ id: 2, name: 'B', child: [] }] },
    { id: 3, name: 'C', child: [{ id: 2, name: 'D' }] },
  ]
  expect(idToIds(2, tree)).toMatchObject({ ids: [1, 2], nameList: ['A', 'B'] })
  expect(idToIds('2', tree)).toEqual({ ids: [], nameList: [], list: [] })
})
