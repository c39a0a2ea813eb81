/**
 * Load test with many phones on bad connections and a server that is killed: each message has to arrive once. `npx
 * tsx tests/chat-load.ts` runs it in full, the tests run a short version.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { CompanyChat } from '@/chat/client/companyChat'
import { EVENT, type ChatMessage } from '../src/chat/client/types'
import { openServices } from '../server/services'
import { settings } from '../server/settings'
import { freePort } from './freePort'
import { emulateBrowser, openFlakyProxy } from './flakyProxy'

/** Starts the server in its own process, so that it can be killed. */
async function startServer(port: number, data: string): Promise<ChildProcess> {
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: String(port), DATA: data, HOST: '127.0.0.1' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  await new Promise((resolve, reject) => {
    server.stdout!.once('data', resolve)
    server.once('exit', reject)
  })
  return server
}

/** Adds people with chat accounts and groups to the sample company. */
function addStaff(dataFolder: string, count: number) {
  const services = openServices({ settings: { ...settings, dataFolder } })
  const { people, chat, sessions, db } = services
  const [{ companyId, personId, deptId }] = people.accounts.list({ isOldestFirst: true })
  const staff = Array.from({ length: count }, (_, index) => {
    const name = `phone${index}`
    const account = { personId, userName: name, nickName: name, deptId, postName: '' }
    const userId = people.accounts.insert(account, { companyId }).id
    const userID = people.user(userId)!.userCode
    return { userID, userSig: chat.account(userID, sessions.start(userId)).userSig }
  })
  const groups = Array.from({ length: Math.ceil(count / 10) }, (_, index) => {
    const members = staff
      .filter((_, place) => place % Math.ceil(count / 10) === index)
      .map(({ userID }) => userID)
    const groupID = `load-group-${index}`
    chat.groups.create(members[0], { groupID, name: groupID, type: 'Work', memberIDs: members })
    return { groupID, members }
  })
  db.close()
  return { staff, groups }
}

const pick = <Item>(items: Item[]) => items[Math.floor(Math.random() * items.length)]

export async function chatLoad(
  Client: typeof CompanyChat,
  { clients, messages, seconds }: Record<'clients' | 'messages' | 'seconds', number>,
) {
  await emulateBrowser()
  const data = mkdtempSync(join(tmpdir(), 'chat-load-'))
  const { staff, groups } = addStaff(data, clients)
  const port = await freePort()
  let server = await startServer(port, data)

  const phones = await Promise.all(
    staff.map(async account => {
      const proxy = await openFlakyProxy(port)
      const address = `http://127.0.0.1:${proxy.port}/api/chat`
      const timing = { pingInterval: 1000, firstRetryDelay: 50, maxRetryDelay: 1000 }
      const client = new Client({ address, timing })
      const received: ChatMessage[] = []
      client.on('messageReceived', ({ data }) => received.push(...data))
      // Earlier messages come with the first list of conversations, not as events.
      const ready = new Promise<unknown>(resolve => client.on(EVENT.SDK_READY, resolve))
      await client.login(account)
      await ready
      return { ...account, proxy, client, received }
    }),
  )

  /** Receivers of each message, by its id. */
  const expected = new Map<string, string[]>()
  let refused = 0
  async function send({ client, userID }: (typeof phones)[number]) {
    const group = Math.random() < 0.5 && groups.find(({ members }) => members.includes(userID))
    const to = group ? group.groupID : pick(staff.filter(other => other.userID !== userID)).userID
    const conversationType = group ? 'GROUP' : 'C2C'
    const message = client.createTextMessage({ to, conversationType, payload: { text: 'Hello' } })
    const receivers = group ? group.members.filter(member => member !== userID) : [to]
    try {
      await client.sendMessage(message)
      expected.set(message.ID, receivers)
    } catch {
      refused++
    }
  }

  let isOver = false
  const failures = (async () => {
    while (!isOver) {
      await pause((20_000 / clients) * Math.random())
      const { proxy } = pick(phones)
      const kind = pick(['cut', 'freeze', 'loseResponses', 'goOffline'] as const)
      proxy[kind]()
      if (kind === 'goOffline') setTimeout(proxy.goOnline, 2000 * Math.random())
    }
  })()
  const restart = (async () => {
    await pause((seconds * 1000) / 2)
    server.kill('SIGKILL')
    server = await startServer(port, data)
  })()

  await Promise.all(
    Array.from({ length: messages }, async (_, index) => {
      await pause(seconds * 1000 * Math.random())
      await send(phones[index % clients])
    }),
  )
  isOver = true
  await Promise.all([failures, restart])

  const deliveries = [...expected.values()].reduce((sum, receivers) => sum + receivers.length, 0)
  const receivedSoFar = () => phones.reduce((sum, { received }) => sum + received.length, 0)
  for (let idleCount = 0, last = -1; idleCount < 30 && receivedSoFar() < deliveries; last = receivedSoFar()) {
    await pause(200)
    idleCount = receivedSoFar() === last ? idleCount + 1 : 0
  }
  await pause(300)

  let [lost, doubled, unexpected, disordered] = [0, 0, 0, 0]
  for (const { userID, received } of phones) {
    const times = new Map<string, number>()
    const sequences = new Map<string, number>()
    for (const { ID, conversationID, sequence } of received) {
      times.set(ID, (times.get(ID) ?? 0) + 1)
      if (sequence <= (sequences.get(conversationID) ?? 0)) disordered++
      sequences.set(conversationID, sequence)
    }
    for (const [ID, receivers] of expected) if (receivers.includes(userID) && !times.has(ID)) lost++
    for (const [ID, count] of times) {
      doubled += count - 1
      if (!expected.get(ID)?.includes(userID)) unexpected++
    }
  }
  for (const { client, proxy } of phones) {
    client.destroy()
    proxy.close()
  }
  server.kill()
  rmSync(data, { recursive: true })
  return {
    sent: expected.size,
    refused,
    deliveries,
    received: receivedSoFar(),
    lost,
    doubled,
    unexpected,
    disordered,
  }
}

if (process.argv[1] === import.meta.filename) {
  // The client needs Vite's settings.
  const { runnerImport } = await import('vite')
  const source = join(import.meta.dirname, '../src')
  const { module } = await runnerImport<{ CompanyChat: typeof CompanyChat }>(
    join(source, 'chat/client/companyChat.ts'),
    { resolve: { alias: { '@': source } } },
  )
  const result = await chatLoad(module.CompanyChat, { clients: 50, messages: 10_000, seconds: 60 })
  console.log(result)
  process.exit(result.lost || result.doubled || result.unexpected || result.disordered ? 1 : 0)
}
