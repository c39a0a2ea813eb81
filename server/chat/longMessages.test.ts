import { expect, it, vi } from 'vitest'
import { TYPES } from '../../src/chat/client/types'
import { openServices } from '../services'
import { catchUp } from './catchUp'
import type { Piece } from './phones'
import { send } from './sending'

it('brings long messages in portions, and lists of conversations without what they say', () => {
  const { chat, people } = openServices({ isInMemory: true })
  const [lin, gao] = ['linxm', 'gaoyh'].map(name => people.byUserName(name).userCode)
  const frames: string[] = []
  const phoneOf = (user: string) => ({
    user,
    device: user,
    session: '',
    isLive: false,
    send: (...pieces: Piece[]) => frames.push(pieces.join('')),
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
    send(chat, { ...draft, random: 1, priority: 'Normal', needReadReceipt: false }, phoneOf(lin))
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

it('lets others in between the phones of a large group, and between the conversations of one phone', async () => {
  const { chat, people } = openServices({ isInMemory: true })
  const [lin, ...others] = people
    .inCompany(people.byUserName('linxm').companyId)
    .map(({ userCode }) => userCode)
  const frames = new Map<string, string[]>()
  const phones = [lin, ...others].map(user => {
    const heard: string[] = []
    frames.set(user, heard)
    const send = (...pieces: Piece[]) => void heard.push(pieces.join(''))
    return { user, device: '', session: '', isLive: true, send, bufferedBytes: () => 0, disconnect: () => {} }
  })
  phones.forEach(phone => chat.phones.add(phone))
  const type = TYPES.WORK_GROUP
  for (let index = 0; index < 50; index++)
    chat.groups.create(lin, { groupID: `group-${index}`, name: '小组', type, memberIDs: [] })
  chat.groups.create(lin, { groupID: 'everyone', name: '全体', type, memberIDs: others })
  await new Promise(setImmediate)
  frames.forEach(heard => heard.splice(0))

  // Whatever happens takes 3 ms.
  let time = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 3))
  const draft = { ID: 'message-1', from: lin, to: 'everyone', conversationType: TYPES.GROUP } as const
  chat.threads.append({ ...draft, type: TYPES.TEXT, payload: { text: '大家好' } })
  const [phone] = phones
  chat.phones.answer(phone, { id: 1, code: 0, data: catchUp(chat, phone, { since: 0, listSince: 0 }) })
  await Promise.resolve()
  const reached = () => phones.filter(({ user }) => frames.get(user)!.join().includes('大家好')).length
  expect(reached()).toBeLessThan(5)
  await vi.waitFor(() => expect(reached()).toBe(phones.length))
  await vi.waitFor(() => expect(frames.get(lin)!.at(-1)).toContain('"id":1'))
  for (const { groupID } of chat.groups.list(lin)) expect(frames.get(lin)!.join()).toContain(groupID)
  vi.restoreAllMocks()
})

it('tells those who are removed nothing of what is said since, though their turn is still to come', async () => {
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
  const heard: string[] = []
  for (const user of users) {
    const send = (...pieces: Piece[]) => void (user === last && heard.push(pieces.join('')))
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

  // Whatever happens takes 3 ms.
  let time = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 3))
  chat.threads.modify(lin, 'message-1', { text: '大家早' })
  await new Promise(setImmediate)
  expect(heard).toEqual([])
  chat.groups.remove(lin, 'everyone', [last])
  say('message-2', '机密')
  await vi.waitFor(() => expect(heard.join()).toContain('conversationRemoved'))
  expect(heard.join()).toContain('大家早')
  expect(heard.join()).not.toContain('机密')
  vi.restoreAllMocks()
})

it('lets nobody wait longer for hearing more than the thousands beside them', async () => {
  const { phones } = openServices({ isInMemory: true }).chat
  const heard = new Map<string, number>()
  const add = (user: string) => {
    const send = () => void heard.set(user, (heard.get(user) ?? 0) + 1)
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
    for (const user of others) phones.tell(user, { event: 'friends' })
    for (let count = 0; count < 5; count++) {
      phones.tell('busy', { event: 'friends' })
      await Promise.resolve()
    }
    await new Promise(setImmediate)
  }
  // All wait by now. Five times as much was said to one of them.
  expect(heard.get('other-150')).toBeLessThan(50)
  expect(heard.get('busy')! / 5).toBeGreaterThan(heard.get('other-150')! / 3)
  vi.restoreAllMocks()
})

it('lets go of a phone that asks and reads nothing', () => {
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
  for (const isOver of [false, false, false, true]) {
    phones.tellAlone(phone, () => ({ event: 'friends' }))
    expect(isDropped).toBe(isOver)
  }
})
