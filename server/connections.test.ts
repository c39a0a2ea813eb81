import { once } from 'node:events'
import { request } from 'node:http'
import { afterAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { serve } from './serve'
import { openServices } from './services'

const server = await serve(openServices({ memory: true }))
afterAll(server.close)

it.each(['/api/chat', '/api/jPush/connection'])('closes connections to %s that make no sense', async path => {
  for (const words of ['null', '{', '[]', '{"id":1}', '{"id":1,"name":"toString"}', 'x'.repeat(5_000_000)]) {
    const phone = new WebSocket(server.url.replace('http', 'ws') + path)
    await once(phone, 'open')
    phone.send(words)
    await once(phone, 'close')
  }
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
