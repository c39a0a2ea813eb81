import { expect, it } from 'vitest'
import { textSegments } from './emoji'

it.each([
  ['没有表情', ['没有表情']],
  ['', []],
  ['好👍', ['好', 'img 👍']],
  ['❤️❤两颗', ['img ❤', 'img ❤', '两颗']],
  ['👍🏽 和 👨‍💻', ['👍🏽 和 👨‍💻']],
])('splits %j into texts and pictures', (text, shown) => {
  expect(
    textSegments(text).map(segment => (segment.name === 'img' ? `img ${segment.text}` : segment.text)),
  ).toEqual(shown)
})
