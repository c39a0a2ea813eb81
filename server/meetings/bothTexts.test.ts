import { expect, it } from 'vitest'
import { bothTexts } from './bothTexts'

it.each([
  { name: 'nobody else wrote', start: 'a', written: 'ab', now: 'a', result: 'ab' },
  {
    name: 'an app that does not say what it began with',
    start: undefined,
    written: 'b',
    now: 'a',
    result: 'b',
  },
  { name: 'more was added', start: 'a', written: 'A', now: 'a\nb', result: 'A\nb' },
  { name: 'the first text came meanwhile', start: '', written: 'A', now: 'b', result: 'A\nb' },
  { name: 'both have changed it', start: 'a', written: 'A', now: 'x', result: 'A\nx' },
  { name: 'the own save, whose answer got lost', start: 'a', written: 'ab', now: 'ab', result: 'ab' },
  { name: 'the same with more behind', start: 'a', written: 'xyz', now: 'xy', result: 'xyz' },
  { name: 'one has emptied it', start: 'a', written: '', now: 'x', result: 'x' },
])('$name', ({ start, written, now, result }) => {
  expect(bothTexts(now, written, start, '\n')).toBe(result)
})
