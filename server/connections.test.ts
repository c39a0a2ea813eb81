import { once } from 'node:events'
import { request } from 'node:http'
import { connect } from 'node:net'
import { json } from 'node:stream/consumers'
import { afterAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { markHeader } from './repeats'
import { serve } from './serve'
import { openServices } from './services'

const services = openServices({ memory: true })
const server = await serve(services)
afterAll(server.close)

it.each(['/api/chat', '/api/jPush/connection'])('closes connections to %s that make no sense', async path => {
  for (const words of ['null', '{', '[]', '{"id":1}', '{"id":1,"name":"toString"}', 'x'.repeat(5_000_000)]) {
    const phone = new WebSocket(server.url.replace('http', 'ws') + path)
    await once(phone, 'open')
    phone.send(words)
    await once(phone, 'close')
  }
})

it('lets guests read in the chat, and write nothing', async () => {
  const { people, sessions, chat } = services
  const { userId, userCode } = people.called('lusq')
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

it.each(['//', '/api/nothing'])('closes connections to %s, which nobody takes', async path => {
  const headers = { Connection: 'Upgrade', Upgrade: 'websocket' }
  const phone = request(server.url, { path, headers })
  phone.end()
  const [answer] = await once(phone, 'response')
  expect(answer.statusCode).toBe(404)
  await once(answer.socket, 'close')
  expect((await fetch(`${server.url}/api/nothing`)).status).toBe(200)
})

it('saves a form whose line broke when half of it had come', async () => {
  const { people, sessions, db } = services
  const headers = { Authorization: sessions.start(people.called('linxm').userId), [markHeader]: 'form' }
  const url = `${server.url}/api/marked/key/v1/add`
  const body = Buffer.from(JSON.stringify({ content: '断线时的合同', source: 4 }))
  const half = request(url, {
    method: 'POST',
    headers: { ...headers, 'Content-Length': body.length, Expect: '100-continue' },
  })
  half.write(body.subarray(0, 20))
  await once(half, 'continue')
  const save = async () => (await fetch(url, { method: 'POST', headers, body })).json()
  const saved = await save()
  expect(saved).toMatchObject({ code: 1000 })

  // The rest may still come.
  half.end(body.subarray(20))
  const [answer] = await once(half, 'response')
  expect(await json(answer)).toEqual(saved)
  const { total } = db
    .prepare(`select count(*) as total from records where instr(data, '断线时的合同')`)
    .get() as { total: number }
  expect(total).toBe(1)
})

it('closes a connection on which requests come faster than their answers', async () => {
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
])('lets pages of %s connect: %s', async (origin, isLetIn) => {
  const phone = new WebSocket(`${server.url.replace('http', 'ws')}/api/chat`, { origin })
  const isOpen = once(phone, 'open').then(
    () => true,
    () => false,
  )
  expect(await isOpen).toBe(isLetIn)
  phone.terminate()
})
