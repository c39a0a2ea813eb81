import { expect, it, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { EVENT, type ChatMessage, type MessagePage } from '@/chat/client/types'
import { useMessages } from './useMessages'

const handlers = vi.hoisted(() => new Map<string, (event?: object) => unknown>())
/** Requests for a page of messages, which the test answers. */
const requests = vi.hoisted((): ((answer: { data: MessagePage }) => void)[] => [])
vi.mock('@/chat/currentClient', () => ({
  askClient: () => new Promise(resolve => requests.push(resolve)),
  onChat: (name: string, handler: (event?: object) => unknown) => handlers.set(name, handler),
}))
vi.mock('@/chat/sending', () => ({}))
vi.mock('@/stores/signedIn', () => ({ useSignedIn: () => ({}) }))
vi.mock('../files/chatFolder', () => ({}))
vi.mock('./outgoing', () => ({ useOutgoing: () => shallowRef([]) }))
vi.mock('./notices', () => ({
  showsNothing: () => false,
  noticeKindOf: ({ type }: ChatMessage) => ({ isReduced: type === 'TIMCustomElem' }),
}))

const createMessage = (sequence: number) =>
  ({
    ID: String(sequence),
    time: sequence,
    sequence,
    conversationID: 'C2Ca',
    type: 'TIMTextElem',
  }) as ChatMessage

async function respond(index: number, ...sequences: number[]) {
  const messageList = sequences.map(createMessage)
  requests[index]({ data: { messageList, nextReqMessageID: String(sequences[0]), reachedStart: false } })
  await new Promise(resolve => setTimeout(resolve))
}

it.each([
  ['before older ones', [1, 2], [6, 7, 9], [3, 4, 5, 6, 7, 9]],
  ['after older ones', [2, 1], [6, 7, 9], [3, 4, 5, 6, 7, 9]],
  ['after a gap, before older ones', [1, 2], [8, 9], [8, 9]],
  ['after a gap, after older ones', [2, 1], [8, 9], [8, 9]],
])(
  'loads missed messages while the user scrolls up and sends one: %s',
  async (_, order, newest, expected) => {
    requests.length = 0
    const messages = effectScope().run(() => useMessages('C2Ca'))!
    await respond(0, 5, 6)
    void handlers.get(EVENT.SDK_READY)!()
    const insertions: (() => void)[] = []
    void messages.loadOlder(async insert => void insertions.push(insert))
    void handlers.get(EVENT.MESSAGE_SENT)!({ data: [createMessage(9)] })
    for (const index of order) await respond(index, ...(index === 1 ? newest : [3, 4]))
    insertions.forEach(insert => insert())
    expect(messages.loaded.map(({ sequence }) => sequence)).toEqual(expected)
  },
)

it('repeats a failed request for missed messages when the phone is online again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  requests.length = 0
  const messages = effectScope().run(() => useMessages('C2Ca'))!
  await respond(0, 5, 6)
  void handlers.get(EVENT.SDK_READY)!()
  requests[1](Promise.reject(new Error('offline')) as never)
  await new Promise(resolve => setTimeout(resolve))
  void handlers.get(EVENT.MESSAGE_SENT)!({ data: [createMessage(9)] })
  void handlers.get(EVENT.NET_STATE_CHANGE)!({ data: { state: 'connected' } })
  await respond(2, 6, 7, 9)
  expect(messages.loaded.map(({ sequence }) => sequence)).toEqual([5, 6, 7, 9])
})

it('shows messages that arrive before the newest page together with it', async () => {
  requests.length = 0
  const messages = effectScope().run(() => useMessages('C2Ca'))!
  void handlers.get(EVENT.MESSAGE_SENT)!({ data: [{ ...createMessage(7), flow: 'out' }, createMessage(8)] })
  void handlers.get(EVENT.MESSAGE_SENT)!({ data: [createMessage(9)] })
  void handlers.get(EVENT.MESSAGE_RECALLED)!({ data: [{ ...createMessage(9), isRevoked: true }] })
  const shown = () => messages.rows.map(({ sequence, isRevoked }) => (isRevoked ? 'recalled' : sequence))
  // The user's own message doesn't wait.
  expect(shown()).toEqual([7])
  await respond(0, 5, 6, 7)
  expect(shown()).toEqual([5, 6, 7, 8, 'recalled'])
  expect(messages.rows.map(({ startsRun }) => startsRun)).toEqual([true, false, false, false, false])
})

it('shows messages that arrive after the newest page could not be loaded', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  requests.length = 0
  const messages = effectScope().run(() => useMessages('C2Ca'))!
  requests[0](Promise.reject(new Error('slow')) as never)
  await new Promise(resolve => setTimeout(resolve))
  void handlers.get(EVENT.MESSAGE_SENT)!({ data: [createMessage(8)] })
  expect(messages.rows.map(({ sequence }) => sequence)).toEqual([8])
  // They stay, also selected, while the page is requested again.
  messages.setRowState({ check: true }, () => true)
  void messages.load()
  expect(messages.rows.map(({ sequence }) => sequence)).toEqual([8])
  await respond(1, 7, 8)
  expect(messages.rows.map(({ sequence, check }) => [sequence, check])).toEqual([
    [7, false],
    [8, true],
  ])
})

it('shows who has written a message below a hidden notice, also once older messages are loaded', async () => {
  requests.length = 0
  const messages = effectScope().run(() => useMessages('C2Ca'))!
  await respond(0)
  const notice = { ...createMessage(2), type: 'TIMCustomElem', payload: {} }
  void handlers.get(EVENT.MESSAGE_SENT)!({ data: [notice, createMessage(3)] })
  const shown = () => messages.rows.map(({ sequence, startsRun }) => [sequence, startsRun])
  expect(shown()).toEqual([
    [2, true],
    [3, false],
  ])
  messages.hideNotices = true
  expect(shown()).toEqual([[3, true]])
  void messages.loadOlder(async insert => insert())
  await respond(1, 1)
  expect(shown()).toEqual([
    [1, true],
    [3, true],
  ])
})
