import { beforeEach, expect, it, vi } from 'vitest'
import { CODE, TYPES } from '../../src/chat/client/types'
import { wait } from '../../src/app/timing'
import { openServices, type Services } from '../services'
import { operationsOf, type Operations } from './operations'

const groupID = 'weekly-meeting'

let services: Services
let operations: Operations
beforeEach(() => {
  services = openServices({ isInMemory: true })
  operations = operationsOf(services.chat)
})

const code = (userName: string) => services.people.byUserName(userName).userCode

// The type depends on the operation.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
function ask(userName: string, name: keyof Operations, data: object = {}): any {
  return operations[name](data, {
    user: code(userName),
    device: '',
    session: '',
    isLive: false,
    send: () => {},
    bufferedBytes: () => 0,
    disconnect: () => {},
  })
}

let lastMessage = 0
function send(from: string, to: string, more: object = {}) {
  const ID = `message-${++lastMessage}`
  const receiver =
    to === groupID ? { to, conversationType: 'GROUP' } : { to: code(to), conversationType: 'C2C' }
  const text = { type: TYPES.TEXT, payload: { text: ID } }
  const message = { ID, ...receiver, random: 1, priority: 'Normal', needReadReceipt: false, ...text, ...more }
  return ask(from, 'send', message).message
}

const history = (userName: string, conversationID: string) =>
  ask(userName, 'history', { conversationID, before: '' }).messageList

const friendsOf = (userName: string) =>
  ask(userName, 'friends').map((friend: { profile: { nick: string } }) => friend.profile.nick)

function createGroup() {
  const memberList = ['chenyn', 'zhaozx'].map(name => ({ userID: code(name) }))
  return ask('linxm', 'createGroup', { groupID, name: '周会', memberList }).group
}

it('checks permissions for changes to a group', () => {
  createGroup()
  const ofChen = send('chenyn', groupID)
  const allowed = (userName: string, name: keyof Operations, data: object) => {
    try {
      ask(userName, name, data)
      return true
    } catch (error) {
      expect(error).toMatchObject({ code: CODE.NOT_ALLOWED })
      return false
    }
  }
  const chen = code('chenyn')
  const cases: [name: keyof Operations, data: object, who: string[]][] = [
    ['groupMembers', {}, ['linxm', 'chenyn', 'zhaozx']],
    ['updateGroup', { name: '双周会' }, ['linxm', 'chenyn', 'zhaozx']],
    ['updateGroup', { introduction: '每周五下午' }, ['linxm']],
    ['updateGroup', { notification: '本周暂停' }, ['linxm']],
    ['setNameCard', { userID: chen, nameCard: '一诺' }, ['linxm', 'chenyn']],
    ['recall', { ID: ofChen.ID }, ['linxm', 'chenyn']],
    ['modify', { ID: send('linxm', groupID).ID, payload: { text: '改' } }, ['linxm']],
    ['changeGroupOwner', { newOwnerID: code('linxm') }, ['linxm']],
    ['removeGroupMembers', { userIDList: [] }, ['linxm']],
    ['dissolveGroup', {}, ['linxm']],
  ]
  // wujj is not a member. The owner comes last, since dissolving ends the group.
  for (const [name, data, who] of cases)
    for (const userName of ['wujj', 'zhaozx', 'chenyn', 'linxm'])
      // wujj gets a different error, since the message isn't found.
      if (userName !== 'wujj' || !['recall', 'modify'].includes(name))
        expect([name, userName, allowed(userName, name, { groupID, ...data })]).toEqual([
          name,
          userName,
          who.includes(userName),
        ])
})

it('changes the group if its form is edited and submitted again after a lost response', async () => {
  createGroup()
  await wait(20)
  ask('chenyn', 'addGroupMember', { groupID, userIDList: [code('wujj')] })
  const memberList = ['zhaozx', 'sunrx'].map(name => ({ userID: code(name) }))
  for (let tries = 0; tries < 2; tries++)
    expect(ask('linxm', 'createGroup', { groupID, name: '双周会', memberList })).toMatchObject({
      group: { name: '双周会', memberCount: 4 },
    })
  const { memberList: members } = ask('linxm', 'groupMembers', { groupID })
  const names = members.map(({ nick }: { nick: string }) => nick)
  // People whom others have added to the group stay.
  expect(names).toEqual(['林小满', '赵子轩', '吴俊杰', '孙若溪'])
  // Another retry doesn't undo later changes.
  ask('wujj', 'updateGroup', { groupID, name: '月会' })
  ask('wujj', 'quitGroup', { groupID })
  expect(ask('linxm', 'createGroup', { groupID, name: '双周会', memberList })).toMatchObject({
    group: { name: '月会', memberCount: 3 },
  })
})

it('dissolves a group or blocks a friend completely or not at all, even if the server stops in the middle', () => {
  createGroup()
  const stop = () => {
    throw new Error('stopped')
  }
  vi.spyOn(services.jobQueue, 'enqueueAll').mockImplementationOnce(stop)
  expect(() => ask('linxm', 'dissolveGroup', { groupID })).toThrow('stopped')
  expect(ask('chenyn', 'group', { groupID }).group.memberCount).toBe(3)
  vi.spyOn(services.chat.friends, 'unfriend').mockImplementationOnce(stop)
  expect(() => ask('linxm', 'block', { userIDList: [code('chenyn')] })).toThrow('stopped')
  expect(ask('linxm', 'blacklist')).toEqual([])
})

it('accepts a retry of the former owner who has given the group away', () => {
  createGroup()
  const give = (from: string, to: string) =>
    ask(from, 'changeGroupOwner', { groupID, newOwnerID: code(to) }).group.ownerID
  for (let tries = 0; tries < 2; tries++) expect(give('linxm', 'chenyn')).toBe(code('chenyn'))
  give('chenyn', 'linxm')
  expect(give('linxm', 'chenyn')).toBe(code('chenyn'))
})

it('accepts recalls one day longer than phones offer them, and says who has recalled a message', () => {
  let now = Date.now()
  services = openServices({ isInMemory: true, now: () => now })
  operations = operationsOf(services.chat)
  createGroup()
  const [first, second] = [send('chenyn', groupID), send('chenyn', groupID)]
  now += 47 * 3600_000
  expect(ask('linxm', 'recall', { ID: first.ID }).message).toMatchObject({ recalledBy: code('linxm') })
  now += 2 * 3600_000
  expect(() => ask('chenyn', 'recall', { ID: second.ID })).toThrow('超过24小时的消息无法撤回')
  // A retry after a lost response.
  expect(ask('linxm', 'recall', { ID: first.ID }).message.isRevoked).toBe(true)
})

it('removes a recalled message from the unread counts that include it', () => {
  const conversationID = TYPES.C2C + code('linxm')
  const unread = () => ask('chenyn', 'conversation', { conversationID }).unreadCount
  const cleared = send('linxm', 'chenyn')
  ask('chenyn', 'hide', { conversationID })
  const [first] = [send('linxm', 'chenyn'), send('linxm', 'chenyn')]
  const counts = [cleared, first, first].map(({ ID }) => [ask('linxm', 'recall', { ID }), unread()][1])
  expect(counts).toEqual([2, 1, 1])
})

it('shows nothing more of a group to a removed member, and only later messages to a new one', async () => {
  createGroup()
  const before = send('linxm', groupID)
  ask('linxm', 'removeGroupMembers', { groupID, userIDList: [code('chenyn')] })
  send('linxm', groupID)
  expect(() => history('chenyn', `GROUP${groupID}`)).toThrow('你不在该群聊中')
  expect(() => send('chenyn', groupID)).toThrow('你不在该群聊中')
  expect(() => ask('chenyn', 'recall', { ID: before.ID })).toThrow('消息不存在')
  await services.jobQueue.settle()
  const missed = ask('chenyn', 'catchUp', { since: 1, listSince: 1 })
  expect(missed.messages.map((message: { type: string }) => message.type)).toEqual(['SystemNotice'])
  expect(missed.removed).toEqual([`GROUP${groupID}`])

  ask('zhaozx', 'addGroupMember', { groupID, userIDList: [code('chenyn'), 'CG-nobody'] })
  const after = send('linxm', groupID)
  const seen = history('chenyn', `GROUP${groupID}`)
  expect(seen.map((message: { ID: string }) => message.ID).slice(1)).toEqual([after.ID])
})

it("gives a group to another member if the owner deletes the account, but doesn't let owners quit", () => {
  createGroup()
  expect(() => ask('linxm', 'quitGroup', { groupID })).toThrow('请先转让群主~')
  expect(() => ask('linxm', 'updateGroup', { groupID, name: ' ' })).toThrow('请输入群名称')
  services.chat.leave(code('linxm'))
  expect(ask('zhaozx', 'group', { groupID }).group).toMatchObject({ ownerID: code('chenyn'), memberCount: 2 })
})

it('marks leavers in the names of their conversations', () => {
  send('chenyn', 'linxm')
  const conversationID = TYPES.C2C + code('chenyn')
  const nameNow = () => ask('linxm', 'conversation', { conversationID }).userProfile.nick
  expect(nameNow()).toBe('陈一诺')
  services.people.leave(services.people.byUserName('chenyn').userId)
  expect(nameNow()).toBe('陈一诺（已离职）')
})

it('refuses messages to unknown receivers and to people who have blocked the sender, even former friends', () => {
  expect(() => send('chenyn', groupID, { to: 'CG-1', conversationType: 'C2C' })).toThrow(
    expect.objectContaining({ code: CODE.UNKNOWN_RECEIVER }),
  )
  const { friends } = services.chat
  friends.befriend(code('chenyn'), [code('wujj')])
  expect(friendsOf('wujj')).toEqual(['陈一诺'])
  expect(() => ask('wujj', 'block', { userIDList: [code('wujj')] })).toThrow('不能将该用户加入黑名单')
  ask('wujj', 'block', { userIDList: [code('chenyn')] })
  expect([friendsOf('wujj'), friendsOf('chenyn')]).toEqual([[], []])
  friends.befriend(code('chenyn'), [code('wujj')])
  expect(friendsOf('chenyn')).toEqual([])
  expect(() => send('chenyn', 'wujj')).toThrow(expect.objectContaining({ code: CODE.BLOCKED }))
  ask('wujj', 'unblock', { userIDList: [code('chenyn')] })
  expect(send('chenyn', 'wujj')).toMatchObject({ sequence: 1 })
})

it('validates a changed message like a new one', () => {
  const text = send('linxm', 'chenyn')
  const card = send('linxm', 'chenyn', {
    type: TYPES.CUSTOM,
    payload: { data: '{}', description: 'approval', extension: '' },
  })
  for (const { ID } of [text, card])
    for (const payload of [
      undefined,
      null,
      {},
      [],
      { text: 1 },
      { data: {}, description: '', extension: '' },
    ])
      expect(() => ask('linxm', 'modify', { ID, payload })).toThrow(
        expect.objectContaining({ code: CODE.WRONG_REQUEST }),
      )
  expect(ask('linxm', 'modify', { ID: text.ID, payload: { text: '改' } }).message.payload).toEqual({
    text: '改',
  })
})

it('changes single fields of a card, checks permissions for them, and keeps the other fields', () => {
  const card = (
    description: string,
    data = '{"10":1,"id":123456789012345678901,"confirmStatus":0,"a":"一"}',
  ) => send('linxm', 'chenyn', { type: TYPES.CUSTOM, payload: { data, description, extension: 'x' } }).ID
  const change = (userName: string, ID: string, fields: object) =>
    ask(userName, 'changeData', { ID, fields }).message.payload
  const visit = card('customVisit')
  change('chenyn', visit, { confirmStatus: 1, confirmResult: '好' })
  expect(change('linxm', visit, { a: { b: [null] } })).toEqual({
    data: '{"10":1,"id":123456789012345678901,"confirmStatus":1,"a":{"b":[null]},"confirmResult":"好"}',
    description: 'customVisit',
    extension: 'x',
  })
  expect(() => change('chenyn', visit, { confirmStatus: 2, a: 1 })).toThrow('只能修改自己的消息')
  expect(() => change('chenyn', card('approval'), { confirmStatus: 1 })).toThrow('只能修改自己的消息')
  expect(() => change('zhaozx', visit, { confirmStatus: 1 })).toThrow('消息不存在')
  expect(() => change('linxm', visit, { 'a"."b': 1 })).toThrow('提交的内容有误')
  for (const ID of [card('textLink', 'no record'), card('textLink', '[1]'), send('linxm', 'chenyn').ID])
    expect(() => change('linxm', ID, { a: 1 })).toThrow('该消息无法修改')
})

it('turns a friend application into a friendship with the remarks of both', () => {
  ask('chenyn', 'addFriend', { to: code('songjn'), wording: '你好', remark: '海川采购' })
  expect(ask('songjn', 'applications')).toMatchObject({
    unreadCount: 1,
    friendApplicationList: [{ nick: '陈一诺', wording: '你好', type: TYPES.APPLICATION_RECEIVED }],
  })
  ask('songjn', 'acceptApplication', { userID: code('chenyn'), remark: '晨光一诺' })
  expect(ask('chenyn', 'friends')).toMatchObject([{ userID: code('songjn'), remark: '海川采购' }])
  expect(ask('songjn', 'friends')).toMatchObject([{ userID: code('chenyn'), remark: '晨光一诺' }])
  ask('songjn', 'updateFriend', { userID: code('chenyn'), remark: '  ' })
  expect(ask('songjn', 'friends')).toMatchObject([{ remark: '' }])
  expect(ask('songjn', 'applications').friendApplicationList).toEqual([])
})

it('needs no more queries for all colleagues than for two', () => {
  const { people, db, chat } = services
  const everyone = people.inCompany(people.byUserName('linxm').companyId).map(({ userCode }) => userCode)
  const others = everyone.filter(userID => userID !== code('linxm'))
  chat.friends.befriend(code('linxm'), others)
  ask('linxm', 'createFriendGroup', { name: '同事', userIDList: [] })
  const statements = Object.getPrototypeOf(db.prepare('select 1'))
  const queries = [vi.spyOn(statements, 'all'), vi.spyOn(statements, 'run')]
  const count = (name: keyof Operations, userIDList: string[]) => {
    // Clears the profiles that the last request has cached.
    everyone.forEach(chat.profiles.invalidate)
    queries.forEach(query => query.mockClear())
    ask('linxm', name, { name: '同事', userIDList })
    return queries.reduce((sum, { mock }) => sum + mock.calls.length, 0)
  }
  for (const name of [
    'checkFriend',
    'profiles',
    'friends',
    'addToFriendGroup',
    'removeFromFriendGroup',
    'block',
    'deleteFriends',
  ] as const)
    expect([name, count(name, others)]).toEqual([name, count(name, others.slice(0, 2))])
  vi.restoreAllMocks()
})

it('stays fast with many conversations, and with long ones', () => {
  const { threads } = services.chat
  const [chen, lin] = [code('chenyn'), code('linxm')]
  const text = (ID: string) => ({ ID, type: TYPES.TEXT, payload: { text: ID } })
  services.db.exec('begin')
  for (let index = 0; index < 1000; index++) {
    const id = `group-${index}`
    services.chat.groups.create(lin, { groupID: id, name: id, type: TYPES.WORK_GROUP, memberIDs: [chen] })
  }
  for (let index = 0; index < 10_000; index++)
    threads.append({ ...text(`long-${index}`), from: lin, to: chen, conversationType: TYPES.C2C })
  services.db.exec('commit')
  /** CPU time in ms, which depends little on other processes. */
  function effort(work: () => void) {
    const before = process.cpuUsage()
    work()
    const { user, system } = process.cpuUsage(before)
    return (user + system) / 1000
  }
  const timed = (work: () => void) => Math.min(...Array.from({ length: 5 }, () => effort(work)))
  const page = () => history('chenyn', TYPES.C2C + lin)
  expect(page()).toHaveLength(50)
  expect(timed(page)).toBeLessThan(50)
  expect(timed(() => ask('chenyn', 'catchUp', { since: 0, listSince: 0 }))).toBeLessThan(500)
  expect(timed(() => send('linxm', 'chenyn'))).toBeLessThan(50)
  expect(effort(() => ask('chenyn', 'markRead', { conversationID: TYPES.C2C + lin }))).toBeLessThan(50)
  expect(history('linxm', TYPES.C2C + chen)[0].isPeerRead).toBe(true)
})
