import { beforeEach, expect, it, vi } from 'vitest'
import type { JoinedCall } from '../../src/api/records/calls'
import { Calls } from '../chat/calls'
import { threadOf } from '../chat/threads'
import { newId } from '../storage/records'
import { noticesTo, openCompany } from '../testing'

let ahead = 0
const { as, services } = await openCompany({ now: () => Date.now() + ahead })
const { chat, people } = services
const codeOf = (userName: string) => people.byUserName(userName).userCode

function phone(userName: string, device = userName) {
  const me = as(userName)
  return {
    call: (userNames: string[], groupID?: string) =>
      me.post('/calls', { id: newId(), device, groupID, userIDs: userNames.map(codeOf), isVideo: false }),
    answer: (id: string) => me.post(`/calls/${id}/answer`, { device }),
    refuse: (id: string) => me.post(`/calls/${id}/refuse`),
    leave: (id: string) => me.post(`/calls/${id}/leave`, { device }),
    follow: (id: string) => me.get(`/calls/${id}?device=${device}&camera=false`),
    link: (id: string, to: string) =>
      me.post(`/calls/${id}/link`, { device, to: codeOf(to), description: { type: 'offer', sdp: '' } }),
  }
}

function later(seconds: number) {
  ahead += seconds * 1000
  services.calls.removeAbsent()
}

const [lin, chen, wu] = ['linxm', 'chenyn', 'wujj'].map(name => phone(name))
const idOf = ({ data }: { data: JoinedCall }) => data.call.id

let groupID = ''
beforeEach(() => {
  later(100)
  groupID = newId()
  chat.groups.create(codeOf('linxm'), {
    groupID,
    name: '项目',
    type: 'Work',
    memberIDs: ['chenyn', 'wujj'].map(codeOf),
  })
})

/** Leaves out reminders, which may arrive between the calls. */
const callsTo = (userName: string) =>
  noticesTo(services, userName).filter(({ description }) => description === 'call')

const unread = (userName: string) => {
  const view = chat.threads.view(codeOf(userName), threadOf(codeOf(userName), `C2C${codeOf('linxm')}`))
  return view?.unread ?? 0
}

const lastRecord = (receiver: string) => {
  const { data, ...record } = receiver === groupID ? recordsOf(groupID).at(-1)! : callsTo(receiver).at(-1)!
  return { ...record, ...JSON.parse(data) }
}
const recordsOf = (to: string) =>
  (
    services.db
      .prepare(`select payload from chat_message where receiver = ? and type = 'TIMCustomElem' order by seq`)
      .all(to) as { payload: string }[]
  ).map(({ payload }) => JSON.parse(JSON.parse(payload).data))

it.each([
  [
    'talked',
    { actionType: 1, call_end: 42 },
    async (id: string) => {
      await chen.answer(id)
      for (let second = 0; second < 42; second += 14) {
        later(14)
        await Promise.all([lin.follow(id), chen.follow(id)])
      }
      await chen.leave(id)
    },
  ],
  ['taken back', { actionType: 2 }, (id: string) => lin.leave(id)],
  ['the phone of the caller died', { actionType: 2 }, () => later(15)],
  ['refused', { actionType: 4 }, (id: string) => chen.refuse(id)],
  [
    'no answer',
    { actionType: 5 },
    async (id: string) => {
      for (let second = 0; second < 60; second += 10) {
        await lin.follow(id)
        later(10)
      }
    },
  ],
] as const)('adds one card to the chat: %s', async (_, expected, run) => {
  const before = callsTo('chenyn').length
  chat.threads.markRead(codeOf('chenyn'), `C2C${codeOf('linxm')}`)
  const id = idOf(await lin.call(['chenyn']))
  await run(id)
  // The call's card isn't unread for people who took part, and its sender sees that.
  const hasTalked = expected.actionType === 1
  expect(unread('chenyn')).toBe(hasTalked ? 0 : 1)
  const { lastMessage } = chat.threads.conversation(codeOf('linxm'), `C2C${codeOf('chenyn')}`)
  expect(lastMessage?.isPeerRead).toBe(hasTalked)
  expect(callsTo('chenyn')).toHaveLength(before + 1)
  expect(lastRecord('chenyn')).toEqual({ description: 'call', businessID: 1, ...expected })
  expect((await chen.answer(id)).code).toBe(1001)
})

it('rings on all devices until one answers, and ends the call when only one person is left', async () => {
  const push = vi.spyOn(services.push, 'send')
  const id = idOf(await lin.call(['chenyn', 'wujj'], groupID))
  const notice = { title: '项目群聊', text: '林小满：发来了视频通话消息', to: groupID, isCall: true }
  for (const name of ['chenyn', 'wujj'])
    expect(push).toHaveBeenCalledWith(codeOf(name), expect.objectContaining(notice))
  const busy = await phone('zhaozx').call(['chenyn'])
  expect(busy.data.call).toMatchObject({ isOver: true, people: [{}, { state: 'busy' }] })
  expect(lastRecord('chenyn')).toMatchObject({ actionType: 5 })

  const tablet = phone('chenyn', 'tablet')
  expect((await tablet.answer(id)).code).toBe(1000)
  expect((await chen.answer(id)).msg).toBe('已在其他设备接听')
  expect((await chen.link(id, 'linxm')).code).toBe(1001)
  expect((await tablet.link(id, 'wujj')).code).toBe(1001)
  expect((await tablet.link(id, 'linxm')).code).toBe(1000)
  await wu.refuse(id)
  later(14)
  await tablet.follow(id)
  later(2)
  expect((await tablet.follow(id)).data).toBeNull()
  expect(recordsOf(groupID)).toEqual([
    { businessID: 1, actionType: 1, groupID, inviteeList: ['chenyn', 'wujj'].map(codeOf), data: '{}' },
  ])
})

it('connects two people who call each other at the same time', async () => {
  const before = callsTo('chenyn').length
  const id = idOf(await lin.call(['chenyn']))
  const { call } = (await chen.call(['linxm'])).data
  expect(call).toMatchObject({ id, people: [{ state: 'in' }, { state: 'in' }] })
  expect((await phone('wujj').call(['linxm'])).data.call.isOver).toBe(true)
  await lin.leave(id)
  expect(callsTo('chenyn')).toHaveLength(before + 1)
})

it('continues a call after a restart of the server', async () => {
  const id = idOf(await lin.call(['chenyn', 'wujj'], groupID))
  await chen.answer(id)
  const restarted = new Calls(chat, services.push)
  restarted.resume()
  const follow = (user: string) => restarted.heartbeat(codeOf(user), id, { device: user, camera: false })
  expect(follow('chenyn')?.people).toMatchObject([{ state: 'in' }, { state: 'in' }, { state: 'ringing' }])
  restarted.refuse(codeOf('wujj'), id)
  restarted.leave(codeOf('linxm'), 'linxm', id)
  expect(follow('chenyn')).toBeNull()
  expect(lastRecord(groupID)).toMatchObject({ actionType: 1 })
  const next = new Calls(chat, services.push)
  next.resume()
  expect(next.heartbeat(codeOf('chenyn'), id, { device: 'chenyn', camera: false })).toBeNull()
})

it('adds the card after a restart if the server stops while the call ends', async () => {
  const before = callsTo('chenyn').length
  await lin.call(['chenyn'])
  vi.spyOn(chat, 'sendCard').mockImplementationOnce(() => {
    throw new Error('stopped')
  })
  expect(() => later(15)).toThrow('stopped')
  const restarted = new Calls(chat, services.push)
  restarted.resume()
  ahead += 60_000
  restarted.removeAbsent()
  expect(callsTo('chenyn')).toHaveLength(before + 1)
})

it('refuses calls to people whom the user may not call', async () => {
  const stranger = phone('zhaozx')
  expect((await stranger.call(['chenyn'], groupID)).msg).toBe('你不在该群聊中')
  expect((await lin.call(['zhaozx'], groupID)).code).not.toBe(1000)
  expect((await lin.call(['zhaozx', 'chenyn'])).code).toBe(1001)
  const many = ['chenyn', 'wujj', 'zhaozx', 'sunrx', 'huangyt', 'mawj']
  chat.groups.add(codeOf('linxm'), groupID, many.map(codeOf))
  expect((await lin.call(many, groupID)).msg).toBe('最多6人通话')
  const id = idOf(await lin.call(['chenyn']))
  for (const refused of [stranger.answer(id), stranger.link(id, 'linxm')])
    expect((await refused).code).toBe(1001)
  expect((await stranger.follow(id)).data).toBeNull()
  chat.friends.block(codeOf('wujj'), [codeOf('zhaozx')])
  expect((await stranger.call(['wujj'])).msg).toBe('对方已拒绝')
  expect((await phone('linxm', 'other').call(['wujj'])).code).toBe(1000)
})
