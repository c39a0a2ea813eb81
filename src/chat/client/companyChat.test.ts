import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { randomId } from '@/platform/randomId'
import { attachChat } from '../../../server/chat/socket'
import { openServices, type Services } from '../../../server/services'
import { emulateBrowser, openFlakyProxy } from '../../../tests/flakyProxy'
import { CompanyChat } from './companyChat'
import { CODE, EVENT, TYPES, type ChatClient, type ChatMessage, type EventName } from './types'

const timing = {
  pingInterval: 200,
  quickPingTimeout: 200,
  connectTimeout: 500,
  firstRetryDelay: 5,
  maxRetryDelay: 20,
}

let services: Services
let end: (() => void)[] = []
let port: number
let now: number

beforeAll(emulateBrowser)
beforeEach(async () => {
  now = Date.now()
  services = openServices({ isInMemory: true, now: () => now })
  const server = createServer()
  attachChat(services.chat, server)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
  end = [() => server.closeAllConnections(), () => server.close()]
})
afterEach(() => end.forEach(step => step()))

const code = (userName: string) => services.people.byUserName(userName).userCode

/** Returns the chat credentials of a new session. */
function signIn(userName: string) {
  const { userId, userCode } = services.people.byUserName(userName)
  return {
    userID: userCode,
    userSig: services.chat.account(userCode, services.sessions.start(userId)).userSig,
  }
}

/** A client of this user, with its own connection, and all events that it has emitted. */
async function phoneOf(userName: string) {
  const line = await openFlakyProxy(port)
  const client = new CompanyChat({
    address: `http://127.0.0.1:${line.port}/api/chat`,
    timing,
    requestTimeout: 150,
    device: randomId(),
  })
  const account = signIn(userName)
  const { userID } = account
  const events: EventName[] = []
  const received: ChatMessage[] = []
  for (const name of Object.values(EVENT)) client.on(name, () => events.push(name))
  client.on(EVENT.MESSAGE_RECEIVED, ({ data }) => received.push(...data))
  end.unshift(
    () => client.destroy(),
    () => line.close(),
  )
  await client.login(account)
  await vi.waitFor(() => expect(events).toContain(EVENT.SDK_READY))
  return { client, line, userID, events, received, texts: () => received.map(textOf) }
}

const textOf = (message: ChatMessage) => (message.type === TYPES.TEXT ? message.payload.text : message.type)

const sendText = (
  client: ChatClient,
  to: string,
  text: string,
  conversationType: 'C2C' | 'GROUP' = TYPES.C2C,
) => client.sendMessage(client.createTextMessage({ to, conversationType, payload: { text } }))

const historyOf = async (client: ChatClient, conversationID: string) =>
  (await client.getMessageList({ conversationID })).data.messageList.map(textOf)

it('delivers a message, which counts as unread until it is read', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  expect(chen.events.filter(name => name !== EVENT.NET_STATE_CHANGE)).toEqual([
    EVENT.SDK_READY,
    EVENT.CONVERSATION_LIST_UPDATED,
    EVENT.FRIEND_APPLICATION_LIST_UPDATED,
  ])
  const { data } = await sendText(chen.client, lin.userID, '在吗')
  expect(data.message).toMatchObject({ sequence: 1, status: 'success', flow: 'out', isPeerRead: false })
  await vi.waitFor(() => expect(lin.texts()).toEqual(['在吗']))
  const conversationID = TYPES.C2C + chen.userID
  const [conversation] = (await lin.client.getConversationList()).data.conversationList
  expect(conversation).toMatchObject({
    conversationID,
    unreadCount: 1,
    userProfile: { nick: '陈一诺' },
    lastMessage: { messageForShow: '在吗' },
  })

  await lin.client.markRead(conversationID)
  await vi.waitFor(() => expect(chen.events).toContain(EVENT.MESSAGE_READ))
  expect((await lin.client.getConversationList()).data.conversationList[0].unreadCount).toBe(0)
})

it('stores a message once if the response got lost', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  chen.line.loseResponses()
  const sent = vi.fn()
  chen.client.on(EVENT.MESSAGE_SENT, sent)
  const sending = sendText(chen.client, lin.userID, '一次')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['一次']))
  // The client detects the dead connection by itself. After reconnecting, it learns that the message has arrived.
  expect((await sending).data.message.sequence).toBe(1)
  await sendText(chen.client, lin.userID, '两次')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['一次', '两次']))
  expect(sent).toHaveBeenCalledTimes(2)
  expect(chen.received).toEqual([])
})

it('keeps waiting for messages that were sent before the connection broke, and rejects others', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  chen.line.freeze()
  const left = sendText(chen.client, lin.userID, '已离开')
  chen.line.goOffline()
  await vi.waitFor(() => expect(chen.events.at(-1)).toBe(EVENT.NET_STATE_CHANGE))
  await expect(sendText(chen.client, lin.userID, '没离开')).rejects.toMatchObject({ code: CODE.NO_LINE })
  chen.line.goOnline()
  await left
  expect(await historyOf(lin.client, TYPES.C2C + chen.userID)).toEqual(['已离开'])
})

it('creates one group if the request is repeated after a lost response', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const create = () => chen.client.createGroup({ name: '周会', memberList: [{ userID: lin.userID }] })
  const groups = async () => (await chen.client.getGroupList()).data.groupList.length
  const before = await groups()
  chen.line.loseResponses()
  await expect(create()).rejects.toMatchObject({ code: CODE.NO_LINE })
  chen.line.cut()
  await create()
  expect(await groups()).toBe(before + 1)
  await create()
  expect(await groups()).toBe(before + 2)
})

it('creates one group even if the app is reloaded after a lost response', async () => {
  const stored = new Map<string, string>()
  const getItem = (key: string) => stored.get(key) ?? null
  vi.stubGlobal('sessionStorage', { getItem, setItem: (key: string, text: string) => stored.set(key, text) })
  const chen = await phoneOf('chenyn')
  const before = services.chat.groups.list(chen.userID).length
  chen.line.loseResponses()
  await expect(chen.client.createGroup({ name: '周会' })).rejects.toMatchObject({ code: CODE.NO_LINE })
  vi.resetModules()
  const { CompanyChat: ReloadedChat } = await import('./companyChat')
  const reloaded = new ReloadedChat({ address: `http://127.0.0.1:${port}/api/chat` })
  end.unshift(
    () => reloaded.destroy(),
    () => vi.unstubAllGlobals(),
  )
  await reloaded.login(signIn('chenyn'))
  for (const name of ['月会', '周会']) await reloaded.createGroup({ name })
  expect(services.chat.groups.list(chen.userID)).toHaveLength(before + 2)
})

it('loads all missed messages, in order and once', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const { data } = await chen.client.createGroup({ name: '周会', memberList: [{ userID: lin.userID }] })
  const { groupID } = data.group
  const inGroup = (text: string) => sendText(chen.client, groupID, text, TYPES.GROUP)
  const { data: first } = await inGroup('0')
  await vi.waitFor(() => expect(lin.texts()).toEqual([TYPES.GROUP_TIP, '0']))
  lin.line.goOffline()
  await sendText(chen.client, lin.userID, '开会了')
  const texts = Array.from({ length: 700 }, (_, index) => String(index + 1))
  await Promise.all(texts.map(inGroup))
  await chen.client.recallMessage(first.message)
  // Breaks the connection after each of the first pages.
  lin.client.on(EVENT.MESSAGE_RECEIVED, () => lin.received.length < 400 && lin.line.cut())
  lin.line.goOnline()
  await vi.waitFor(() => expect(lin.received).toHaveLength(703))
  expect(lin.texts()).toEqual([TYPES.GROUP_TIP, '0', '开会了', ...texts])
  expect(lin.events.filter(name => name === EVENT.MESSAGE_RECALLED)).toHaveLength(1)
  await vi.waitFor(async () =>
    expect((await lin.client.getConversationList()).data.conversationList).toMatchObject([
      { unreadCount: 700, lastMessage: { messageForShow: '700' } },
      { unreadCount: 1, lastMessage: { messageForShow: '开会了' } },
    ]),
  )
})

it('loads missed messages and sends a long one over a slow connection', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  lin.line.goOffline()
  const texts = Array.from({ length: 300 }, (_, index) => String(index).padEnd(2000))
  await Promise.all(texts.map(text => sendText(chen.client, lin.userID, text)))
  lin.line.limitRate(400_000)
  lin.line.goOnline()
  await vi.waitFor(() => expect(lin.received).toHaveLength(300), 15_000)
  const long = '长'.repeat(100_000)
  await sendText(lin.client, chen.userID, long)
  expect(chen.texts()).toEqual([long])
})

it('reloads the conversations after the server was restored from a backup', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  await sendText(chen.client, lin.userID, '在吗')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['在吗']))
  services.db.exec('update chat_clock set version = version - 1')
  lin.line.cut()
  await vi.waitFor(() => expect(lin.events).toContain(EVENT.SDK_RELOAD))
  await vi.waitFor(async () =>
    expect((await lin.client.getConversationList()).data.conversationList).toHaveLength(1),
  )
})

it('learns nothing of a message that could not be saved', async () => {
  const lin = await phoneOf('linxm')
  const { chat, people } = services
  const write = (text: string) => chat.write(people.byUserName('linxm').userId, text)
  write('在吗')
  const failingWork = () => {
    write('未保存')
    throw new Error('The disk is full')
  }
  expect(() => chat.db.atomic(failingWork)).toThrow()
  write('已保存')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['在吗', '已保存']))
})

it('learns after reconnecting that its messages were read and changed', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const { data } = await sendText(chen.client, lin.userID, '看到了吗')
  await vi.waitFor(() => expect(lin.texts()).toHaveLength(1))
  const changes: unknown[] = []
  for (const name of [EVENT.MESSAGE_READ, EVENT.MESSAGE_MODIFIED, EVENT.MESSAGE_RECALLED])
    for (const { client } of [chen, lin])
      client.on(name, event => changes.push([client === chen.client, name, event.data.map(textOf)]))
  chen.line.goOffline()
  await lin.client.markRead(TYPES.C2C + chen.userID)
  chen.line.goOnline()
  await vi.waitFor(() => expect(changes).toEqual([[true, EVENT.MESSAGE_READ, ['看到了吗']]]))
  changes.length = 0
  lin.line.goOffline()
  await chen.client.modifyMessage({ ...data.message, payload: { text: '看到了' } })
  lin.line.goOnline()
  await vi.waitFor(() => expect(changes).toContainEqual([false, EVENT.MESSAGE_MODIFIED, ['看到了']]))
})

it('keeps working with damaged messages of all types', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const { db, threads } = services.chat
  const damage = ['{}', 'null', '[]', '{"text":1,"data":null,"messageList":[null,{"messageBody":[null,{}]}]}']
  const kinds = [TYPES.TEXT, TYPES.CUSTOM, TYPES.SOUND, TYPES.IMAGE, TYPES.VIDEO, TYPES.FILE, TYPES.FACE]
  const all = [...kinds, TYPES.MERGED, TYPES.GROUP_TIP, 'SystemNotice', 'fromNextYear']
  lin.line.goOffline()
  let ID = ''
  for (const type of all)
    for (const payload of damage) {
      ID = `damaged-${type}-${damage.indexOf(payload)}`
      const text = { type: TYPES.TEXT, payload: { text: '' } }
      threads.append({ ID, from: chen.userID, to: lin.userID, conversationType: TYPES.C2C, ...text })
      db.run('update chat_message set type = ?, payload = ? where id = ?', type, payload, ID)
    }
  lin.line.goOnline()
  await vi.waitFor(() => expect(lin.received).toHaveLength(all.length * damage.length))
  const conversationID = TYPES.C2C + chen.userID
  const fresh = await phoneOf('linxm')
  for (const { client } of [lin, fresh]) {
    expect((await client.getConversationList()).data.conversationList).toMatchObject([
      { conversationID, lastMessage: { ID, messageForShow: '[消息]' } },
    ])
    expect((await client.getMessageList({ conversationID })).data.messageList.at(-1)).toMatchObject({ ID })
  }
  await Promise.all([lin, fresh].map(({ client }) => sendText(client, chen.userID, '还好吗')))
})

it('reports messages that were read offline, but no newer ones', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const isRead = vi.fn()
  chen.client.on(EVENT.MESSAGE_READ, ({ data }) => isRead(data.map(textOf)))
  await sendText(chen.client, lin.userID, '一')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['一']))
  lin.line.goOffline()
  const marked = lin.client.markRead(TYPES.C2C + chen.userID)
  await sendText(chen.client, lin.userID, '二')
  lin.line.goOnline()
  await marked
  await vi.waitFor(() => expect(isRead.mock.calls).toEqual([[['一']]]))
  const tablet = await phoneOf('linxm')
  expect((await tablet.client.getConversationList()).data.conversationList[0].unreadCount).toBe(1)
  // A client that was started offline doesn't know any message yet.
  await lin.client.logout()
  lin.line.goOffline()
  lin.client.login(signIn('linxm')).catch(() => {})
  const early = lin.client.markRead(TYPES.C2C + chen.userID)
  await expect(early).rejects.toMatchObject({ code: CODE.NO_LINE })
})

it('keeps messages unread if the service can not save that they were read', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  await sendText(chen.client, lin.userID, '一')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['一']))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const mode of ['on', 'off']) {
    services.db.exec(`pragma query_only = ${mode}`)
    await lin.client.markRead(TYPES.C2C + chen.userID).catch(() => {})
    const [{ unreadCount }] = (await lin.client.getConversationList()).data.conversationList
    expect(unreadCount).toBe(mode === 'on' ? 1 : 0)
  }
})

it('keeps a conversation that is deleted before the phone knows its newest message', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const conversationID = TYPES.C2C + chen.userID
  const unreadCounts = async () =>
    (await lin.client.getConversationList()).data.conversationList.map(({ unreadCount }) => unreadCount)
  await sendText(chen.client, lin.userID, '一')
  await vi.waitFor(async () => expect(await unreadCounts()).toEqual([1]))
  lin.line.goOffline()
  await sendText(chen.client, lin.userID, '二')
  const deleted = lin.client.deleteConversation(conversationID)
  lin.line.goOnline()
  await deleted
  expect(await unreadCounts()).toEqual([2])
  // Simulates a message that the phone has missed because the server was restored from a backup.
  services.db.exec(`update chat_message set created = created + 1;
    update chat_thread set last_created = last_created + 1`)
  await lin.client.deleteConversation(conversationID)
  await lin.client.deleteConversation(conversationID)
  expect(await unreadCounts()).toEqual([])
})

it('rejects messages that are too long, and keeps working', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  for (const length of [100_001, 5_000_000])
    await expect(sendText(chen.client, lin.userID, '长'.repeat(length))).rejects.toMatchObject({
      code: CODE.TOO_LONG,
    })
  await sendText(chen.client, lin.userID, '短')
  await vi.waitFor(() => expect(lin.texts()).toEqual(['短']))
})

it('refuses messages from and to deleted accounts', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const { data } = await lin.client.createGroup({ name: '周会', memberList: [{ userID: chen.userID }] })
  services.chat.leave(lin.userID)
  services.people.leave(lin.userID.split('-')[1])
  services.sessions.endAllOf(lin.userID.split('-')[1])
  await expect(sendText(lin.client, chen.userID, '还在')).rejects.toMatchObject({
    code: CODE.SIGNATURE_WRONG,
  })
  await expect(sendText(chen.client, lin.userID, '在吗')).rejects.toMatchObject({
    code: CODE.UNKNOWN_RECEIVER,
  })
  const { group } = (await chen.client.getGroup(data.group.groupID)).data
  expect(group).toMatchObject({ ownerID: chen.userID, memberCount: 1 })
})

it("shows messages from the user's other devices, and its own only once", async () => {
  const [phone, tablet, lin] = [await phoneOf('chenyn'), await phoneOf('chenyn'), await phoneOf('linxm')]
  await sendText(phone.client, lin.userID, '从手机')
  await vi.waitFor(() => expect(tablet.texts()).toEqual(['从手机']))
  expect(tablet.received[0]).toMatchObject({ flow: 'out', conversationID: TYPES.C2C + lin.userID })
  expect(phone.received).toEqual([])
})

it("reports deleted messages to the user's other devices, also after reconnecting", async () => {
  const [phone, tablet, lin] = [await phoneOf('chenyn'), await phoneOf('chenyn'), await phoneOf('linxm')]
  const [first, second] = [
    await sendText(lin.client, phone.userID, '一'),
    await sendText(lin.client, phone.userID, '二'),
  ]
  const deleted: string[] = []
  tablet.client.on(EVENT.MESSAGE_DELETED, ({ data }) => deleted.push(...data))
  await phone.client.deleteMessages([first.data.message])
  await vi.waitFor(() => expect(deleted).toEqual([first.data.message.ID]))
  tablet.line.goOffline()
  await phone.client.deleteMessages([second.data.message])
  tablet.line.goOnline()
  await vi.waitFor(() => expect(deleted).toContain(second.data.message.ID))
  expect(lin.events).not.toContain(EVENT.MESSAGE_DELETED)
})

it('removes the remark when a friendship ends', async () => {
  const [chen, lin, zhao] = [await phoneOf('chenyn'), await phoneOf('linxm'), await phoneOf('zhaozx')]
  services.chat.friends.befriend(chen.userID, [lin.userID])
  await sendText(chen.client, lin.userID, '在吗')
  const remark = async () => (await chen.client.getConversationList()).data.conversationList[0].remark
  await chen.client.updateFriend({ userID: lin.userID, remark: '林总' })
  await vi.waitFor(async () => expect(await remark()).toBe('林总'))
  await lin.client.deleteFriends([chen.userID, zhao.userID])
  await vi.waitFor(async () => expect(await remark()).toBe(''))
  // Only friends are notified, since others have nothing to reload.
  expect(zhao.events).not.toContain(EVENT.FRIEND_LIST_UPDATED)
})

it('delivers a message to most phones before it accepts the next', async () => {
  const lin = await phoneOf('linxm')
  const { phones, threads } = services.chat
  const said = vi.spyOn(threads, 'append')
  const [user, count] = [code('chenyn'), 1500]
  let [heard, most] = [0, 0]
  function send() {
    most = Math.max(most, said.mock.calls.length * count - heard++)
    for (const end = performance.now() + 0.03; performance.now() < end;);
  }
  for (let index = 0; index < count; index++)
    phones.add({
      user,
      device: '',
      session: '',
      isLive: true,
      send,
      bufferedBytes: () => 0,
      disconnect: () => {},
    })
  await Promise.all(['1', '2', '3', '4', '5', '6'].map(text => sendText(lin.client, user, text)))
  await vi.waitFor(() => expect(heard).toBe(6 * count))
  expect(most).toBeLessThan(3 * count)
})

it('reports each signal once to each device, until it is ended or expires', async () => {
  const [chen, lin, tablet] = [await phoneOf('chenyn'), await phoneOf('linxm'), await phoneOf('linxm')]
  const heard: string[] = []
  for (const [name, { client }] of Object.entries({ chen, lin, tablet })) {
    client.on(EVENT.SIGNAL_RECEIVED, ({ data }) => heard.push(`${name} ${data.kind}`))
    client.on(EVENT.SIGNAL_ENDED, ({ data }) =>
      heard.push(`${name} ${data.kind} ${data.end?.data ?? 'over'}`),
    )
  }
  const hears = async (...expected: string[]) => {
    await vi.waitFor(() => expect([...heard].sort()).toEqual(expected))
    heard.length = 0
  }

  lin.line.goOffline()
  const call = { to: lin.userID, kind: 'call', data: { video: true }, lasts: 60_000 }
  const { data: ringing } = await chen.client.sendSignal(call)
  await hears('tablet call')
  lin.line.goOnline()
  tablet.line.cut()
  await hears('lin call')
  const standing = [lin, chen].map(({ client }) => client.activeSignals().map(({ ID }) => ID))
  expect(standing).toEqual([[ringing.ID], []])

  chen.line.goOffline()
  await lin.client.endSignal(ringing.ID, 'taken')
  await tablet.client.endSignal(ringing.ID, 'refused')
  chen.line.goOnline()
  await hears('chen call taken', 'lin call taken', 'tablet call taken')

  now = Date.now()
  const { device } = tablet.client
  await chen.client.sendSignal({ ...call, kind: 'way', toDevice: device, lasts: 1000 })
  await hears('chen way over', 'tablet way', 'tablet way over')
  services.chat.signals.send({ ...call, kind: 'company' })
  await hears('lin company', 'tablet company')
  await expect(chen.client.sendSignal({ ...call, to: 'CG-nobody' })).rejects.toMatchObject({
    code: CODE.UNKNOWN_RECEIVER,
  })
})

it('reports an expired session once, and continues with a new one', async () => {
  const chen = await phoneOf('chenyn')
  now += 31 * 24 * 3600_000
  chen.line.cut()
  await vi.waitFor(() => expect(chen.events).toContain(EVENT.SIGNATURE_EXPIRED))
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(chen.events.filter(name => name === EVENT.SIGNATURE_EXPIRED)).toHaveLength(1)
  await chen.client.login(signIn('chenyn'))
  await sendText(chen.client, code('linxm'), '又在线了')
  // The phone's date is a month behind, so the client uses the server's clock.
  expect(chen.client.now() - now).toBeGreaterThan(-1000)
  await expect(chen.client.login({ userID: chen.userID, userSig: '1.x' })).rejects.toMatchObject({
    code: CODE.SIGNATURE_WRONG,
  })
})

it('uploads a recording or a photo before it sends the message', async () => {
  const [chen, lin] = [await phoneOf('chenyn'), await phoneOf('linxm')]
  const file = new File(['la la'], 'voice.m4a')
  chen.client.registerPlugin({ uploadFile: async ({ name }) => `https://files/${name}` })
  await chen.client.sendMessage(
    chen.client.createAudioMessage({
      to: lin.userID,
      conversationType: TYPES.C2C,
      payload: { file: { file, duration: 2400 } },
    }),
  )
  await vi.waitFor(() => expect(lin.received).toHaveLength(1))
  expect(lin.received[0].payload).toMatchObject({ url: 'https://files/voice.m4a', second: 2, size: 5 })

  const photo = new File(['...'], 'photo.jpg')
  const url = URL.createObjectURL(photo)
  const payload = { description: 'yunPan', data: JSON.stringify({ filePath: url }), extension: '' }
  const to = { to: lin.userID, conversationType: TYPES.C2C }
  await chen.client.sendMessage(
    chen.client.createCustomMessage({ ...to, payload, file: { file: photo, url } }),
  )
  await vi.waitFor(() => expect(lin.received).toHaveLength(2))
  expect(lin.received[1].payload).toMatchObject({ data: '{"filePath":"https://files/photo.jpg"}' })
})

it('logs in when there is a connection, and releases everything when it is destroyed', async () => {
  const line = await openFlakyProxy(port)
  line.goOffline()
  const client = new CompanyChat({
    address: `http://127.0.0.1:${line.port}/api/chat`,
    timing,
    requestTimeout: 150,
  })
  const login = client.login(signIn('chenyn'))
  setTimeout(line.goOnline, 300)
  await login
  const sending = sendText(client, code('linxm'), '再见')
  client.destroy()
  client.destroy()
  await expect(sending).rejects.toMatchObject({ code: CODE.CLOSED })
  await expect(client.logout()).resolves.toMatchObject({ code: 0 })
  line.close()
})

/** Generates pseudorandom numbers from 0 to 1, always the same for one seed. */
const randomNumbers = (seed: number) => () => (seed = (seed * 16807) % 2147483647) / 2147483647

it.each([1, 2])('keeps all phones in sync while connections break and messages change (%d)', async round => {
  const random = randomNumbers(round)
  const pick = <Item>(items: Item[]) => items[Math.floor(random() * items.length)]
  const names = ['linxm', 'chenyn', 'zhaozx']
  const phones = await Promise.all(
    [...names, ...names].map(async name => {
      const phone = await phoneOf(name)
      /** The messages that an open page would show, updated by events only. */
      const messages = new Map<string, ChatMessage>()
      const hold = ({ data }: { data: ChatMessage[] }) =>
        data.forEach(message => messages.set(message.ID, message))
      for (const event of [EVENT.MESSAGE_RECEIVED, EVENT.MESSAGE_SENT]) phone.client.on(event, hold)
      for (const event of [EVENT.MESSAGE_READ, EVENT.MESSAGE_RECALLED, EVENT.MESSAGE_MODIFIED])
        phone.client.on(event, hold)
      return { ...phone, name, messages }
    }),
  )
  const [owner] = phones
  const { data } = await owner.client.createGroup({
    name: '周会',
    memberList: phones.map(({ userID }) => ({ userID })),
  })
  const { groupID } = data.group

  const steps: ((phone: (typeof phones)[number]) => unknown)[] = [
    ({ client, userID }) =>
      sendText(client, pick(phones.map(phone => phone.userID).filter(id => id !== userID)), '你好'),
    ({ client }) => sendText(client, groupID, '大家好', TYPES.GROUP),
    ({ client }) =>
      client.sendMessage(
        client.createMentionMessage({
          to: groupID,
          conversationType: TYPES.GROUP,
          payload: { text: '@所有人', atUserList: [TYPES.EVERYONE] },
        }),
      ),
    async ({ client }) => {
      const { conversationID, isPinned } = pick((await client.getConversationList()).data.conversationList)
      return pick([
        () => client.markRead(conversationID),
        () => client.pinConversation(conversationID, !isPinned),
        () => client.deleteConversation(conversationID),
      ])()
    },
    ({ client, messages }) => {
      const own = [...messages.values()].filter(({ flow, type }) => flow === 'out' && type === TYPES.TEXT)
      if (!own.length) return
      return random() < 0.5
        ? client.recallMessage(pick(own))
        : client.modifyMessage({ ...pick(own), payload: { text: '改过' } } as ChatMessage)
    },
    () => owner.client.removeGroupMembers({ groupID, userIDList: [phones[1].userID] }),
    () => owner.client.addGroupMember({ groupID, userIDList: [phones[1].userID] }),
    ({ line }) => pick([line.cut, line.loseResponses, line.freeze])(),
    ({ line }) => {
      line.goOffline()
      setTimeout(line.goOnline, 50)
    },
  ]
  const running: Promise<unknown>[] = []
  for (let count = 0; count < 200; count++) {
    // Some steps fail, since users lack permissions. The test only checks that all phones agree.
    running.push(Promise.resolve(pick(steps)(pick(phones))).catch(() => {}))
    await new Promise(resolve => setTimeout(resolve, 3))
  }
  await Promise.all(running)

  for (const { name, client, messages } of phones) {
    const fresh = await phoneOf(name)
    const listOf = async (of: ChatClient) => (await of.getConversationList()).data.conversationList
    await vi.waitFor(async () => expect(await listOf(client)).toEqual(await listOf(fresh.client)))
    for (const { conversationID } of await listOf(fresh.client)) {
      const { messageList } = (await fresh.client.getMessageList({ conversationID })).data
      const seen = ({ ID, payload, isRevoked, isPeerRead, flow }: ChatMessage) =>
        JSON.stringify({ ID, payload, isRevoked, isRead: flow === 'out' && isPeerRead })
      await vi.waitFor(() =>
        expect(messageList.map(({ ID }) => messages.get(ID)!).map(seen)).toEqual(messageList.map(seen)),
      )
    }
  }
})
