import { expect, it, vi } from 'vitest'
import { TYPES } from '../../src/chat/client/types'
import { openServices } from '../services'
import { catchUp } from './catchUp'
import type { FramePart } from './phones'
import { sendMessage } from './sending'

it('splits lists of long messages into pages, and leaves their content out of conversation lists', () => {
  const { chat, people } = openServices({ isInMemory: true })
  const [lin, gao] = ['linxm', 'gaoyh'].map(name => people.byUserName(name).userCode)
  const frames: string[] = []
  const phoneOf = (user: string) => ({
    user,
    device: user,
    session: '',
    isLive: false,
    send: (...pieces: FramePart[]) => frames.push(pieces.join('')),
    bufferedBytes: () => 0,
    disconnect: () => {},
  })
  const since = chat.db.version
  const IDs = ['message-1', 'message-2', 'message-3']
  for (const ID of IDs) {
    const payload = {
      data: JSON.stringify({ text: 'x'.repeat(800_000) }),
      description: 'card',
      extension: '',
    }
    const draft = { ID, to: gao, from: lin, conversationType: TYPES.C2C, type: TYPES.CUSTOM, payload }
    sendMessage(chat, { ...draft, random: 1, priority: 'Normal', needReadReceipt: false }, phoneOf(lin))
  }

  const read: string[] = []
  for (let before = '', isWhole = false; !isWhole;) {
    const page = chat.threads.history(gao, TYPES.C2C + lin, before)
    read.unshift(...page.messageList.map(({ ID }) => ID))
    ;({ nextReqMessageID: before, reachedStart: isWhole } = page)
    if (!isWhole) expect(page.messageList).toHaveLength(1)
  }
  expect(read.slice(-3)).toEqual(IDs)

  const missed: string[] = []
  for (let from = since, more = true; more;) {
    const part = catchUp(chat, phoneOf(gao), { since: from, listSince: since })
    missed.push(...part.messages.map(({ ID }) => ID))
    ;({ version: from, more } = part)
  }
  expect(missed).toEqual(IDs)

  const known = chat.db.version
  for (const ID of IDs) chat.threads.changeData(lin, ID, { isRead: true })
  const changed: string[] = []
  for (let from = known, more = true; more;) {
    const part = catchUp(chat, phoneOf(gao), { since: from, listSince: known })
    expect(part.changed).toHaveLength(1)
    changed.push(...part.changed.map(({ ID }) => ID))
    ;({ version: from, more } = part)
  }
  expect(changed).toEqual(IDs)
  expect(frames.join()).toContain('message-3')
  expect(frames.join().length).toBeLessThan(100_000)
})

it('runs other requests while a message is sent to a large group, or many conversations to one phone', async () => {
  const { chat, people } = openServices({ isInMemory: true })
  const [lin, ...others] = people
    .inCompany(people.byUserName('linxm').companyId)
    .map(({ userCode }) => userCode)
  const frames = new Map<string, string[]>()
  const phones = [lin, ...others].map(user => {
    const received: string[] = []
    frames.set(user, received)
    const send = (...pieces: FramePart[]) => void received.push(pieces.join(''))
    return { user, device: '', session: '', isLive: true, send, bufferedBytes: () => 0, disconnect: () => {} }
  })
  phones.forEach(phone => chat.phones.add(phone))
  const type = TYPES.WORK_GROUP
  for (let index = 0; index < 50; index++)
    chat.groups.create(lin, { groupID: `group-${index}`, name: '小组', type, memberIDs: [] })
  chat.groups.create(lin, { groupID: 'everyone', name: '全体', type, memberIDs: others })
  await new Promise(setImmediate)
  frames.forEach(heard => heard.splice(0))

  // Simulates slow work: the clock advances by 3 ms at each call.
  let time = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 3))
  const draft = { ID: 'message-1', from: lin, to: 'everyone', conversationType: TYPES.GROUP } as const
  chat.threads.append({ ...draft, type: TYPES.TEXT, payload: { text: '大家好' } })
  const [phone] = phones
  chat.phones.respond(phone, { id: 1, code: 0, data: catchUp(chat, phone, { since: 0, listSince: 0 }) })
  await Promise.resolve()
  const reached = () => phones.filter(({ user }) => frames.get(user)!.join().includes('大家好')).length
  expect(reached()).toBeLessThan(5)
  await vi.waitFor(() => expect(reached()).toBe(phones.length))
  await vi.waitFor(() => expect(frames.get(lin)!.at(-1)).toContain('"id":1'))
  for (const { groupID } of chat.groups.list(lin)) expect(frames.get(lin)!.join()).toContain(groupID)
  vi.restoreAllMocks()
})

it('sends no new messages to removed members, even if they still wait for older ones', async () => {
  const { chat, people } = openServices({ isInMemory: true })
  const users = people.inCompany(people.byUserName('linxm').companyId).map(({ userCode }) => userCode)
  const [lin] = users
  const group = { groupID: 'everyone', name: '全体', type: TYPES.WORK_GROUP }
  chat.groups.create(lin, { ...group, memberIDs: users })
  const say = (ID: string, text: string) =>
    chat.threads.append({
      ...{ ID, from: lin, to: 'everyone', conversationType: TYPES.GROUP },
      ...{ type: TYPES.TEXT, payload: { text } },
    })
  say('message-1', '大家好')
  await new Promise(setImmediate)
  const last = chat.threads.memberIDs('GROUPeveryone').at(-1)!
  const received: string[] = []
  for (const user of users) {
    const send = (...pieces: FramePart[]) => void (user === last && received.push(pieces.join('')))
    chat.phones.add({
      user,
      device: '',
      session: '',
      isLive: true,
      send,
      bufferedBytes: () => 0,
      disconnect: () => {},
    })
  }

  let time = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 3))
  chat.threads.modify(lin, 'message-1', { text: '大家早' })
  await new Promise(setImmediate)
  expect(received).toEqual([])
  chat.groups.remove(lin, 'everyone', [last])
  say('message-2', '机密')
  await vi.waitFor(() => expect(received.join()).toContain('conversationRemoved'))
  expect(received.join()).toContain('大家早')
  expect(received.join()).not.toContain('机密')
  vi.restoreAllMocks()
})

it('does not let phones with many events wait longer than others', async () => {
  const { phones } = openServices({ isInMemory: true }).chat
  const frameCounts = new Map<string, number>()
  const add = (user: string) => {
    const send = () => void frameCounts.set(user, (frameCounts.get(user) ?? 0) + 1)
    phones.add({
      user,
      device: '',
      session: '',
      isLive: true,
      send,
      bufferedBytes: () => 0,
      disconnect: () => {},
    })
  }
  const others = Array.from({ length: 300 }, (_, index) => `other-${index}`)
  ;['busy', ...others].forEach(add)
  let time = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 0.04))
  for (let round = 0; round < 50; round++) {
    for (const user of others) phones.sendToUser(user, { event: 'friends' })
    for (let count = 0; count < 5; count++) {
      phones.sendToUser('busy', { event: 'friends' })
      await Promise.resolve()
    }
    await new Promise(setImmediate)
  }
  // All phones still have frames in the queue. `busy` was sent five times as many events as the others.
  expect(frameCounts.get('other-150')).toBeLessThan(50)
  expect(frameCounts.get('busy')! / 5).toBeGreaterThan(frameCounts.get('other-150')! / 3)
  vi.restoreAllMocks()
})

it("disconnects a phone that sends requests but doesn't read the responses", () => {
  const { phones } = openServices({ isInMemory: true }).chat
  let unread = 0
  let isDropped = false
  const phone = {
    user: 'lin',
    device: '',
    session: '',
    isLive: true,
    send: () => void (unread += 10_000_000),
    bufferedBytes: () => unread,
    disconnect: () => void (isDropped = true),
  }
  phones.add(phone)
  // On a busy machine, frames would be delayed.
  vi.spyOn(performance, 'now').mockReturnValue(0)
  for (const isOver of [false, false, false, true]) {
    phones.sendSeparately(phone, () => ({ event: 'friends' }))
    expect(isDropped).toBe(isOver)
  }
  vi.restoreAllMocks()
})
