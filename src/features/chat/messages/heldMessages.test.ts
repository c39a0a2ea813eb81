import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import { withChanges, withMarks, withMessages, withRead, withUnsent, type HeldMessage } from './heldMessages'

const start = 1_700_000_000
/** A group's message so many seconds after the first, named by them: "20b" is by b. */
function said(text: string, fields: Partial<ChatMessage> = {}) {
  const [, seconds, from] = /(-?\d+)(\w)/.exec(text)!
  const time = start + Number(seconds)
  return {
    ID: text,
    type: 'TIMTextElem',
    conversationType: 'GROUP',
    sequence: 0,
    time,
    from,
    ...fields,
  } as ChatMessage
}
const all = (texts: string, fields?: Partial<ChatMessage>) => texts.split(' ').map(text => said(text, fields))

/** "20b" as it is shown: under a time "|20b", with a face "20b*". */
const shown = (held: HeldMessage[]) =>
  held
    .filter(({ isDeleted }) => !isDeleted)
    .map(({ ID, isShowTime, startsRun }) => `${isShowTime ? '|' : ''}${ID}${startsRun ? '*' : ''}`)
    .join(' ')

it.each([
  ['a budget of a minute that each message uses up', '0a 20a 45a 100a 101a', '|0a* 20a |45a* 100a |101a*'],
  ['a gap of exactly the budget', '0a 60a', '|0a* 60a'],
  ['people taking turns', '0a 1b 2b 3a', '|0a* 1b* 2b 3a*'],
])('marks times and faces: %s', (_, texts, expected) => {
  expect(shown(withMessages([], all(texts)))).toBe(expected)
})

it('leaves what is shown as it is when older messages come in front', () => {
  const held = withMessages([], all('0a 20a 30b'))
  const longer = withMessages(held, all('-20a -10a 0a'))
  expect(shown(longer)).toBe('|-20a* -10a |0a* 20a 30b*')
  expect(longer.slice(2)).toEqual(held)
  expect(withMessages(longer, all('-10a 20a'))).toBe(longer)
})

it('puts messages of one second in the order of the service', () => {
  const [first, second] = [said('0a', { sequence: 1 }), said('0b', { sequence: 2 })]
  expect(shown(withMessages(withMessages([], [second]), [first]))).toBe('|0a* |0b*')
})

it('takes own messages for read up to the newest that was', () => {
  const messages = all('0a 1b 2a 3a').map((message, sequence) => {
    const flow = message.from === 'a' ? ('out' as const) : ('in' as const)
    return { ...message, sequence, flow, isPeerRead: false }
  })
  const held = withRead(withMessages([], messages), [messages[2]])
  expect(held.map(({ isPeerRead }) => isPeerRead)).toEqual([true, false, true, false])
})

it('gives the time and the face of a message that has gone to the next one', () => {
  const held = withMessages([], all('0a 10a 20a'))
  expect(shown(withMarks(held, { isDeleted: true }, ({ ID }) => ID === '0a'))).toBe('|10a* 20a')
  expect(shown(withChanges(held, [said('10a', { isRevoked: true })]))).toBe('|0a* 10a 20a*')
})

it.each([
  ['refused where it was written, sent below', '7a', '12a', true, '|0b* 5b 7a* 10b* 15b 12a*'],
  ['refused before the first message, with its page', '-5a', '', false, '|0b* 5b 10b 15b'],
  ['refused before the very first message', '-5a', '', true, '|-5a* |0b* 5b 10b 15b'],
])('shows unsent messages: %s', (_, refused, sending, reachesStart, expected) => {
  const unsent = [
    ...all(refused, { status: 'fail' }),
    ...(sending ? all(sending, { status: 'sending' }) : []),
  ]
  const held = withMessages([], all('0b 5b 10b 15b'))
  expect(shown(withUnsent(held, unsent, reachesStart))).toBe(expected)
})

it('keeps a refused photo between those that were chosen with it, however late they arrive', () => {
  const photo = (number: number, time: number) => said('0a', { ID: `phone-${number}`, time: start + time })
  const held = withMessages([], [photo(9, 8), photo(11, 12)])
  const list = withUnsent(held, [{ ...photo(10, 0), status: 'fail' }], true)
  expect(list.map(({ ID }) => ID)).toEqual(['phone-9', 'phone-10', 'phone-11'])
})
