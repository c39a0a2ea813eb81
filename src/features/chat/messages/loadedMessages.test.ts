import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import {
  withChanges,
  withRowState,
  withMessages,
  withRead,
  withUnsent,
  type LoadedMessage,
} from './loadedMessages'

const start = 1_700_000_000
/** Creates a group message: "20b" was sent by b, 20 seconds after the start. */
function createMessage(text: string, fields: Partial<ChatMessage> = {}) {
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
const all = (texts: string, fields?: Partial<ChatMessage>) =>
  texts.split(' ').map(text => createMessage(text, fields))

/** How messages are shown: "|20b" with the time, "20b*" with an avatar. */
const shown = (loaded: LoadedMessage[]) =>
  loaded
    .filter(({ isDeleted }) => !isDeleted)
    .map(({ ID, isShowTime, startsRun }) => `${isShowTime ? '|' : ''}${ID}${startsRun ? '*' : ''}`)
    .join(' ')

it.each([
  ['a budget of a minute that each message uses up', '0a 20a 45a 100a 101a', '|0a* 20a |45a* 100a |101a*'],
  ['a gap of exactly the budget', '0a 60a', '|0a* 60a'],
  ['people taking turns', '0a 1b 2b 3a', '|0a* 1b* 2b 3a*'],
])('shows times and avatars: %s', (_, texts, expected) => {
  expect(shown(withMessages([], all(texts)))).toBe(expected)
})

it('shows the avatar again after a notice about a pinned message, which has none', () => {
  const notice = createMessage('0a', {
    type: 'TIMCustomElem',
    payload: { description: 'customMsgZ' },
  } as object)
  expect(shown(withMessages([], [notice, ...all('10a 20a')]))).toBe('|0a* 10a* 20a')
})

it('keeps times and avatars when older messages are inserted', () => {
  const loaded = withMessages([], all('0a 20a 30b'))
  const longer = withMessages(loaded, all('-20a -10a 0a'))
  expect(shown(longer)).toBe('|-20a* -10a |0a* 20a 30b*')
  expect(longer.slice(2)).toEqual(loaded)
  expect(withMessages(longer, all('-10a 20a'))).toBe(longer)
})

it('sorts messages of the same second as the service does', () => {
  const [first, second] = [createMessage('0a', { sequence: 1 }), createMessage('0b', { sequence: 2 })]
  expect(shown(withMessages(withMessages([], [second]), [first]))).toBe('|0a* |0b*')
})

it('marks own messages as read up to the newest read one', () => {
  const messages = all('0a 1b 2a 3a').map((message, sequence) => {
    const flow = message.from === 'a' ? ('out' as const) : ('in' as const)
    return { ...message, sequence, flow, isPeerRead: false }
  })
  const loaded = withRead(withMessages([], messages), [messages[2]])
  expect(loaded.map(({ isPeerRead }) => isPeerRead)).toEqual([true, false, true, false])
})

it('moves time and avatar of a removed message to the next one', () => {
  const loaded = withMessages([], all('0a 10a 20a'))
  expect(shown(withRowState(loaded, { isDeleted: true }, ({ ID }) => ID === '0a'))).toBe('|10a* 20a')
  expect(shown(withChanges(loaded, [createMessage('10a', { isRevoked: true })]))).toBe('|0a* 10a 20a*')
})

it.each([
  ['refused where it was written, sent below', '7a', '12a', true, '|0b* 5b 7a* 10b* 15b 12a*'],
  ['refused before the first message, with its page', '-5a', '', false, '|0b* 5b 10b 15b'],
  ['refused before the very first message', '-5a', '', true, '|-5a* |0b* 5b 10b 15b'],
])('inserts unsent messages: %s', (_, refused, sending, reachesStart, expected) => {
  const unsent = [
    ...all(refused, { status: 'fail' }),
    ...(sending ? all(sending, { status: 'sending' }) : []),
  ]
  const loaded = withMessages([], all('0b 5b 10b 15b'))
  expect(shown(withUnsent(loaded, unsent, reachesStart))).toBe(expected)
})

it('keeps a failed photo between those that were chosen with it, however late they arrive', () => {
  const photo = (number: number, time: number) =>
    createMessage('0a', { ID: `phone-${number}`, time: start + time })
  const loaded = withMessages([], [photo(9, 8), photo(11, 12)])
  const list = withUnsent(loaded, [{ ...photo(10, 0), status: 'fail' }], true)
  expect(list.map(({ ID }) => ID)).toEqual(['phone-9', 'phone-10', 'phone-11'])
})
