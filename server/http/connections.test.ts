import { once } from 'node:events'
import { request } from 'node:http'
import { connect, Socket } from 'node:net'
import { json } from 'node:stream/consumers'
import { queryObjects } from 'node:v8'
import { afterAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { createApp } from '../app'
import { newId } from '../storage/records'
import { idempotencyHeader } from './idempotency'
import { serve } from './serve'
import { eventLoopTick, queueLength } from '../queues'
import { openServices } from '../services'

let clockOffset = 0
const services = openServices({ isInMemory: true, now: () => Date.now() + clockOffset })
const server = await serve(services)
afterAll(server.close)

it.each(['/api/chat', '/api/jPush/connection'])(
  'closes WebSockets at %s after an invalid message',
  async path => {
    for (const words of [
      'null',
      '{',
      '[]',
      '{"id":1}',
      '{"id":1,"name":"toString"}',
      'x'.repeat(5_000_000),
    ]) {
      const phone = new WebSocket(server.url.replace('http', 'ws') + path)
      await once(phone, 'open')
      phone.send(words)
      await once(phone, 'close')
    }
  },
)

it('lets guests read in the chat, but refuses their changes', async () => {
  const { people, sessions, chat } = services
  const { userId, userCode } = people.byUserName('lusq')
  const { userSig } = chat.account(userCode, sessions.startForGuest(userId))
  const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/chat`)
  await once(phone, 'open')
  const ask = async (name: string, data: object = {}) => {
    phone.send(JSON.stringify({ id: 1, name, data }))
    const [frame] = await once(phone, 'message')
    return JSON.parse(String(frame)).items[0]
  }
  expect(await ask('login', { userID: userCode, userSig })).toMatchObject({ code: 0 })
  expect(await ask('groups')).toMatchObject({ code: 0 })
  expect(await ask('deleteFriends', { userIDList: ['x'] })).toMatchObject({ message: '请登录后操作' })
  phone.terminate()
})

it('answers others while a phone sends thousands of messages at once', async () => {
  const { people, sessions } = services
  const token = sessions.start(people.byUserName('chenyn').userId)
  const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/jPush/connection`)
  await once(phone, 'open')
  phone.send(JSON.stringify({ id: 0, name: 'login', data: { token } }))
  await once(phone, 'message')
  let handledCount = 0
  phone.on('message', () => handledCount++)
  for (let id = 1; id <= 10_000; id++) phone.send(JSON.stringify({ id, name: 'received' }))
  await fetch(`${server.url}/api/nothing`)
  expect(handledCount).toBeLessThan(1000)
  phone.terminate()
})

it('reads no further chat requests of a user while earlier ones wait', async () => {
  const { people, sessions, chat } = services
  const { userId, userCode } = people.byUserName('zhaozx')
  const { userSig } = chat.account(userCode, sessions.start(userId))
  let handledCount = 0
  const phones = await Promise.all(
    Array.from({ length: 4 }, async () => {
      const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/chat`)
      await once(phone, 'open')
      phone.send(JSON.stringify({ id: 0, name: 'login', data: { userID: userCode, userSig } }))
      await once(phone, 'message')
      return phone.on('message', () => handledCount++)
    }),
  )
  const ping = JSON.stringify({ id: 1, name: 'ping', data: { text: 'x'.repeat(1000) } })
  for (const phone of phones) for (let count = 0; count < 5000; count++) phone.send(ping)
  await expect.poll(() => handledCount).toBeGreaterThan(2000)
  expect(queueLength(userCode)).toBeLessThan(1000)
  phones.forEach(phone => phone.terminate())
})

it('forgets phones that disconnect while their last messages wait', async () => {
  const countSockets = () => queryObjects(Socket, { format: 'count' })
  const before = countSockets()
  for (let count = 0; count < 50; count++) {
    const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/chat`)
    await once(phone, 'open')
    for (let id = 1; id <= 3; id++) phone.send('{}')
    phone.terminate()
  }
  await expect.poll(countSockets).toBeLessThan(before + 10)
})

it('gives no turns to requests whose connections have closed', async () => {
  const { app } = await createApp(services)
  const incoming = { socket: { destroyed: true } }
  for (let count = 0; count < 100; count++) void app.request('/nothing', {}, { incoming })
  for (let tick = 0; tick < 10; tick++) await eventLoopTick()
  expect(queueLength('/nothing')).toBe(0)
})

it.each(['//', '/api/nothing'])('closes WebSocket requests for %s, which has no handler', async path => {
  const headers = { Connection: 'Upgrade', Upgrade: 'websocket' }
  const phone = request(server.url, { path, headers })
  phone.end()
  const [answer] = await once(phone, 'response')
  expect(answer.statusCode).toBe(404)
  await once(answer.socket, 'close')
  expect((await fetch(`${server.url}/api/nothing`)).status).toBe(200)
})

async function sendHalf(content: string) {
  const { people, sessions, db } = services
  const headers = {
    Authorization: sessions.start(people.byUserName('linxm').userId),
    [idempotencyHeader]: newId(),
  }
  const url = `${server.url}/api/marked/key/v1/add`
  const body = Buffer.from(JSON.stringify({ content, source: 4 }))
  const half = request(url, {
    method: 'POST',
    headers: { ...headers, 'Content-Length': body.length, Expect: '100-continue' },
  })
  half.write(body.subarray(0, 20))
  await once(half, 'continue')
  return {
    repeat: async () => (await fetch(url, { method: 'POST', headers, body })).json(),
    async sendRest() {
      half.end(body.subarray(20))
      const [answer] = await once(half, 'response')
      return json(answer)
    },
    stored: () => db.prepare('select count(*) as total from records where instr(data, ?)').get(content),
  }
}

it('saves a form once if the connection broke in the middle of the first request', async () => {
  const form = await sendHalf('断线时的合同')
  const saved = await form.repeat()
  expect(saved).toMatchObject({ code: 1000 })
  expect(await form.sendRest()).toEqual(saved)
  expect(form.stored()).toMatchObject({ total: 1 })
})

it('refuses a form whose second half arrives after its user has seen an error', async () => {
  const form = await sendHalf('过时的合同')
  clockOffset = 61_000
  expect(await form.sendRest()).toMatchObject({ code: 1001 })
  expect(form.stored()).toMatchObject({ total: 0 })
})

it('closes a connection with too many unanswered requests', async () => {
  const { hostname, port } = new URL(server.url)
  const client = connect(Number(port), hostname)
  client.resume()
  client.write('GET /api/nothing HTTP/1.1\r\nHost: x\r\n\r\n'.repeat(20))
  await once(client, 'close')
})

it.each([
  [undefined, true],
  ['capacitor://localhost', true],
  [server.url, true],
  ['https://elsewhere.example', false],
  ['null', false],
])('accepts WebSockets from pages of %s: %s', async (origin, isLetIn) => {
  const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/chat`, { origin })
  const isOpen = once(phone, 'open').then(
    () => true,
    () => false,
  )
  expect(await isOpen).toBe(isLetIn)
  phone.terminate()
})
