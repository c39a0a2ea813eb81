import { expect, it } from 'vitest'
import { mergeTexts } from './mergeTexts'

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
  { name: 'another has removed the end', start: 'a\nb', written: 'a\nb\nc', now: 'a', result: 'a\nc' },
  { name: 'the own save of a shorter line', start: 'ab', written: 'ac', now: 'a', result: 'ac' },
  { name: 'both have changed it', start: 'a', written: 'A', now: 'x', result: 'A\nx' },
  { name: 'one corrects a line, the other adds one', start: 'a', written: 'a\nb', now: 'A', result: 'A\nb' },
  {
    name: 'each has changed several lines',
    start: 'a\nb\nc\nd',
    written: 'A\nb\nc\nd\ne',
    now: 'x\na\nb\nC\nd\ny',
    result: 'x\nA\nb\nC\nd\ne\ny',
  },
  {
    name: 'the same with a line that another has added',
    start: 'a',
    written: 'a\nb',
    now: 'a\nb\nx',
    result: 'a\nb\nx',
  },
  {
    name: 'a text from the editor',
    between: '',
    start: '<p>a</p><ul><li><p>b</p></li></ul>',
    written: '<p>a</p><ul><li><p>c</p></li><li><p>b</p></li></ul>',
    now: '<p>a</p><ul><li><p>B</p></li></ul>',
    result: '<p>a</p><ul><li><p>c</p></li><li><p>B</p></li></ul>',
  },
  { name: 'the own save, whose answer got lost', start: 'a', written: 'ab', now: 'ab', result: 'ab' },
  { name: 'the same with more behind', start: 'a', written: 'xyz', now: 'xy', result: 'xyz' },
  { name: 'one has emptied it', start: 'a', written: '', now: 'x', result: 'x' },
])('merges texts: $name', ({ start, written, now, result, between = '\n' }) => {
  expect(mergeTexts(now, written, start, between)).toBe(result)
})
