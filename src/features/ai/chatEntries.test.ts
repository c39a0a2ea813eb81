import { expect, it } from 'vitest'
import { entriesOf, isPicture, withQuestion } from './chatEntries'

const historyOf = (...data: object[]) => JSON.stringify({ data })
const text = (type: string, content: string, chat_id = '1') => ({
  type,
  content_type: 'text',
  content,
  chat_id,
})

it.each([
  ['nothing', undefined, []],
  ['no JSON', '<html>', []],
  [
    'the newest first',
    historyOf(text('answer', '乙'), text('question', '甲')),
    [
      { self: true, content: { question: '甲' } },
      { self: false, content: '乙' },
    ],
  ],
  [
    'two parts of one answer',
    historyOf(text('answer', '二'), text('answer', '一'), text('answer', '', '0')),
    [
      { self: false, content: '系统开了个小差，请您重新再问~' },
      { self: false, content: '一, 二' },
    ],
  ],
  [
    'a question with a file',
    historyOf({
      type: 'question',
      content_type: 'object_string',
      content: JSON.stringify([
        { text: '多少？' },
        { file_url: 'http://a/files/1.pdf/%E6%8A%A5%E4%BB%B7.PDF' },
      ]),
    }),
    [
      {
        self: true,
        content: {
          question: '多少？',
          url: 'http://a/files/1.pdf/%E6%8A%A5%E4%BB%B7.PDF',
          name: '报价.PDF',
          type: 'PDF',
        },
      },
    ],
  ],
  ['other kinds', historyOf(text('follow_up', '还有？')), []],
])('reads a history with %s', (_, history, entries) => {
  expect(entriesOf(history)).toMatchObject(entries)
  expect(entriesOf(history)).toHaveLength(entries.length)
})

it('recognizes pictures by their extension, also in capital letters', () => {
  expect(['JPG', 'webp', 'pdf', ''].map(isPicture)).toEqual([true, true, false, false])
})

it('shows a question only once if it is sent again after a failure', () => {
  const asked = { question: '甲' }
  const once = withQuestion([], asked)
  expect(withQuestion(once, { ...asked })).toBe(once)
  expect(withQuestion(once, { ...asked, url: '/files/1.pdf' })).toHaveLength(2)
  expect(withQuestion([...once, { self: false, content: '乙' }], asked)).toHaveLength(3)
})
