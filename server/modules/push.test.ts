import { once } from 'node:events'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { pushAlias, type PushNotice } from '../../src/api/records/push'
import { TYPES } from '../../src/chat/client/types'
import { newId } from '../storage/records'
import { serve } from '../http/serve'
import { openServices } from '../services'
import { noticesTo, openCompany } from '../testing'

const services = openServices({ isInMemory: true })
const server = await serve(services)
afterAll(server.close)

const open = new Set<WebSocket>()
afterEach(() => open.forEach(socket => socket.terminate()))

function person(userName: string) {
  const { userId, userCode } = services.people.byUserName(userName)
  const token = services.sessions.start(userId)
  const write = (conversationType: 'C2C' | 'GROUP', to: string, text = '开会了') =>
    services.chat.threads.append({
      ID: newId(),
      type: TYPES.TEXT,
      conversationType,
      from: userCode,
      to,
      payload: { text },
    })
  return {
    userId,
    userCode,
    token,
    write,
    /** Writes a message and asks the server to notify everybody, as the sender's app does. */
    async announce(
      conversationType: 'C2C' | 'GROUP',
      to: string,
      { from = userCode, text = '开会了', message = write(conversationType, to, text), isOlder = false } = {},
    ): Promise<number> {
      const extras = JSON.stringify({ conversationType, to, from })
      // The server ignores `msgTitle`, which may be forged.
      const request = {
        alias,
        extras,
        msgContent: '',
        msgTitle: '总经理',
        notificationTitle: text,
        ...(!isOlder && { messageID: message.id }),
      }
      const response = await fetch(`${server.url}/api/jPush/sendToAliasList`, {
        method: 'POST',
        headers: { Authorization: token },
        body: JSON.stringify(request),
      })
      return ((await response.json()) as { code: number }).code
    },
  }
}

/** A phone that gets notices and, by default, confirms them. */
async function phoneOf({ token }: { token: string }, confirms = true) {
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/api/jPush/connection`)
  open.add(socket)
  const say = (name: string, data = {}) => socket.send(JSON.stringify({ id: 1, name, data }))
  const notices: PushNotice[] = []
  socket.on('message', text => {
    const [item] = (JSON.parse(String(text)) as { items: [PushNotice | { code: number }] }).items
    if (!('event' in item)) return
    notices.push(item)
    if (confirms) say('received', { messageID: item.messageID })
  })
  await once(socket, 'open')
  say('login', { token })
  return {
    /** Returns the new notices, including those on their way. */
    async notices() {
      socket.ping()
      await once(socket, 'pong')
      return notices.splice(0).map(({ title, text }) => `${title} ${text}`)
    },
    say,
    gone: () => once(socket, 'close'),
  }
}

const [lin, chen, zhao, sun] = ['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(person)
const alias: string[] = [lin, chen, zhao, sun].map(({ userCode }) => pushAlias(userCode))

it('notifies only the receiver, and only with the sender’s real name', async () => {
  const phones = await Promise.all([chen, zhao].map(one => phoneOf(one)))
  expect(await lin.announce('C2C', chen.userCode)).toBe(1000)
  expect(await lin.announce('C2C', zhao.userCode, { from: chen.userCode })).toBe(1001)
  services.chat.friends.block(chen.userCode, [sun.userCode])
  await sun.announce('C2C', chen.userCode)
  await chen.announce('C2C', chen.userCode)
  expect(await Promise.all(phones.map(phone => phone.notices()))).toEqual([['林小满 开会了'], []])
})

it('announces notices of the company, except to the person who caused them', async () => {
  const phone = await phoneOf(chen)
  const data = { detailVo: { title: '巡检' }, reminderType: 1 }
  const notice = { to: chen.userId, description: 'workOrder_remind', data } as const
  services.chat.notify(notice)
  services.chat.notify({ ...notice, isQuiet: true })
  services.chat.notify({ ...notice, from: chen.userId })
  expect(await phone.notices()).toEqual(['通知消息 新的工单：巡检'])
  expect(noticesTo(services, 'chenyn').filter(({ detailVo }) => detailVo?.title === '巡检')).toHaveLength(2)
})

it('notifies only members of a group who have notices turned on', async () => {
  services.chat.groups.create(lin.userCode, {
    groupID: 'g1',
    name: '产品组',
    type: 'Work',
    memberIDs: [chen.userCode, zhao.userCode],
  })
  services.chat.groups.setRemindType(zhao.userCode, 'g1', 'silent')
  const phones = await Promise.all([chen, zhao, sun].map(one => phoneOf(one)))
  await lin.announce('GROUP', 'g1')
  await sun.announce('GROUP', 'g1', { message: lin.write('GROUP', 'g1') })
  expect(await Promise.all(phones.map(phone => phone.notices()))).toEqual([
    ['产品组群聊 林小满：开会了'],
    [],
    [],
  ])
})

it('keeps unconfirmed notices: the newest one of each conversation, and all of the company', async () => {
  const lost = await phoneOf(sun, false)
  await lin.announce('C2C', sun.userCode)
  expect(await lost.notices()).toEqual(['林小满 开会了'])
  await lin.announce('C2C', sun.userCode)
  await chen.announce('C2C', sun.userCode)
  for (const text of ['会议提醒：客户评审，09:30 开始', '给绿植浇水']) services.chat.write(sun.userId, text)
  expect(await (await phoneOf(sun)).notices()).toEqual([
    '林小满 开会了',
    '陈一诺 开会了',
    '通知消息 会议提醒：客户评审，09:30 开始',
    '通知消息 给绿植浇水',
  ])
  expect(await (await phoneOf(sun)).notices()).toEqual([])
})

it.each([{ isOlder: false }, { isOlder: true }])(
  'sends no notices of messages that were recalled or read in the meantime: %j',
  async ({ isOlder }) => {
    const { threads } = services.chat
    await chen.announce('C2C', sun.userCode, { text: '第一句', isOlder })
    await lin.announce('C2C', sun.userCode, { text: '第一句' })
    for (const sender of [chen, lin]) {
      const message = sender.write('C2C', sun.userCode, '说错了')
      if (sender === chen) await sender.announce('C2C', sun.userCode, { text: '说错了', message, isOlder })
      threads.recall(sender.userCode, message.id)
      if (sender === lin) await sender.announce('C2C', sun.userCode, { text: '说错了', message, isOlder })
    }
    // Older versions of the app send no message id, so a recall removes all notices from the sender.
    const expected = isOlder ? ['林小满 第一句'] : ['陈一诺 第一句', '林小满 第一句']
    expect(await (await phoneOf(sun)).notices()).toEqual(expected)

    await lin.announce('C2C', sun.userCode)
    threads.markRead(sun.userCode, `C2C${lin.userCode}`)
    expect(await (await phoneOf(sun)).notices()).toEqual([])
  },
)

it('disconnects a phone that logs in twice', async () => {
  const phone = await phoneOf(chen)
  phone.say('login', { token: chen.token })
  await phone.gone()
})

it('disconnects a phone when its session ends', async () => {
  const phone = await phoneOf(zhao)
  expect(await phone.notices()).toEqual([])
  services.sessions.end(services.sessions.idOf(zhao.token))
  phone.say('ping')
  await phone.gone()
})

it('sends no push notices for work that begins at midnight', async () => {
  let now = new Date('2025-03-04T23:50').getTime()
  const { services } = await openCompany({ now: () => now })
  await services.jobQueue.settle()
  const send = vi.spyOn(services.push, 'send')
  const noticeCount = noticesTo(services, 'chenyn').length
  now = new Date('2025-03-05T00:01').getTime()
  await services.jobQueue.settle()
  expect(noticesTo(services, 'chenyn').length).toBeGreaterThan(noticeCount)
  expect(send).not.toHaveBeenCalled()
  now = new Date('2025-03-05T08:51').getTime()
  await services.jobQueue.settle()
  expect(send).toHaveBeenCalled()
})
