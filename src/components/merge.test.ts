import { expect, it, vi } from 'vitest'
import { mergeValues } from './merge'

const [beam, bolt, nut] = [
  { id: 1, name: '横梁', number: 1 },
  { id: 2, name: '螺栓', number: 8 },
  { id: 3, name: '螺母', number: 8 },
]

it.each([
  ['what only others changed', 'a', 'a', 'b', 'b'],
  ['what only the user changed', 'a', 'b', 'a', 'b'],
  ['the same change by both', 'a', 'b', 'b', 'b'],
  ['people added and taken out by both', ['1', '2', '3'], ['1', '3', '4'], ['1', '2', '5'], ['1', '5', '4']],
  [
    'different entries',
    [beam, bolt],
    [{ ...beam, number: 2 }, bolt],
    [beam, nut],
    [{ ...beam, number: 2 }, nut],
  ],
  [
    'fields of one entry',
    [beam],
    [{ ...beam, number: 2 }],
    [{ ...beam, name: '梁' }],
    [{ id: 1, name: '梁', number: 2 }],
  ],
  [
    'an entry taken out that the other changed',
    [beam, bolt],
    [beam],
    [beam, { ...bolt, number: 9 }],
    [beam, { ...bolt, number: 9 }],
  ],
  [
    'an entry that the other took out',
    [beam, bolt],
    [beam, { ...bolt, number: 9 }],
    [beam],
    [beam, { ...bolt, number: 9 }],
  ],
])('merges %s', (_, start, own, now, result) => {
  const clash = vi.fn()
  expect(mergeValues(start, own, now, clash)).toEqual(result)
  expect(clash).not.toHaveBeenCalled()
})

it.each([
  ['texts', 'a', 'b', 'c'],
  ['lists with equal entries', [1], [1, 1], [1, 2, 2]],
])("keeps the user's value if both have changed it: %s", (_, start, own, now) => {
  const clash = vi.fn()
  expect(mergeValues(start, own, now, clash)).toEqual(own)
  expect(clash).toHaveBeenCalledWith(now)
})
