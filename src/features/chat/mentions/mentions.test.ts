import { expect, it } from 'vitest'
import { removeDeletedMention, remainingMentions } from './mentions'

const mention = (text: string, id = text) => ({ text, ids: [id] })
const both = [mention('张三'), mention('李四')]

it.each([
  ['the blank after a mention', '@张三 @李四 ', '@张三 @李四', '@张三 ', ['张三'], 4],
  ['the blank in the middle', '@张三 开会', '@张三开会', '开会', ['李四'], 0],
  ['the blank behind a first letter', '请@张三 来', '请@张三来', '请来', ['李四'], 1],
] as const)('deletes the whole mention together with %s', (_, previousText, text, left, names, cursor) => {
  const result = removeDeletedMention(text, previousText, both)
  expect([result?.text, result?.mentions.map(each => each.text), result?.cursor]).toEqual([
    left,
    names,
    cursor,
  ])
})

it.each([
  ['a letter of a name', '@张三 ', '@张 '],
  ['another word', '@张三 开会', '@张三 开'],
  ['somebody who was only typed', '@王五 ', '@王五'],
  ['nothing', '@张三', '@张三'],
  ['all', '@张三 ', ''],
])('leaves the text as it is after deleting %s', (_, previousText, text) => {
  expect(removeDeletedMention(text, previousText, both)).toBeUndefined()
})

it.each([
  ['@张三 你好', ['张三']],
  ['@张 你好', ['张']],
  ['@张三 @张 @张三', ['张', '张三', '同名']],
  ['张三', []],
])('keeps only the mentions that are still in "%s"', (text, names) => {
  const mentions = [mention('张'), mention('张三'), mention('张三', '同名')]
  const standing = remainingMentions(text, mentions)
  expect(standing.map(({ text, ids: [id] }) => (id === '同名' ? id : text))).toEqual(names)
})
