import { expect, it } from 'vitest'
import { TYPES } from '../../src/chat/client/types'
import { openServices } from '../services'
import { catchUp } from './catchUp'
import type { Piece } from './phones'
import { send } from './sending'

it('brings long messages in portions, and lists of conversations without what they say', () => {
  const { chat, people } = openServices({ memory: true })
  const [lin, gao] = ['linxm', 'gaoyh'].map(name => people.called(name).userCode)
  const frames: string[] = []
  const phoneOf = (user: string) => ({
    user,
    device: user,
    session: '',
    live: false,
    send: (...pieces: Piece[]) => frames.push(pieces.join('')),
    unread: () => 0,
    drop: () => {},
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

it('lets go of a phone that asks and reads nothing', () => {
  const { phones } = openServices({ memory: true }).chat
  let unread = 0
  let isDropped = false
  const phone = {
    user: 'lin',
    device: '',
    session: '',
    live: true,
    send: () => void (unread += 10_000_000),
    unread: () => unread,
    drop: () => void (isDropped = true),
  }
  phones.add(phone)
  for (const isOver of [false, false, false, true]) {
    phones.tellAlone(phone, { event: 'friends' })
    expect(isDropped).toBe(isOver)
  }
})
