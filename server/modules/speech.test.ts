import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { afterAll, expect, it } from 'vitest'
import { settings } from '../settings'
import { openCompany } from '../testing'

const service = new Hono().post('/', async c => {
  const { file } = await c.req.parseBody()
  return c.json({ text: `听到：${await (file as File).text()}` })
})
const server = serve({ fetch: service.fetch, port: 0, hostname: '127.0.0.1' })
await once(server, 'listening')
afterAll(() => server.close())
const speechService = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`

const openWith = (speechServiceUrl?: string) => openCompany({ settings: { ...settings, speechServiceUrl } })
const sound = () => new File(['sound'], 'a.m4a')
const recordings = (folder: string) => readdirSync(folder).filter(name => name.includes('.m4a'))

it('transcribes a recording and deletes it', async () => {
  for (const [address, answer] of [
    [speechService, { code: 1000, data: '听到：sound' }],
    [undefined, { code: 1001, msg: '公司尚未开通语音识别' }],
  ] as const) {
    const { as, services } = await openWith(address)
    expect(await as('chenyn').upload('/office/meeting/recordingToText', sound())).toMatchObject(answer)
    expect(recordings(services.filesFolder)).toEqual([])
  }
})

it('transcribes a voice message and keeps it', async () => {
  const { as, services } = await openWith(speechService)
  const chen = as('chenyn')
  const { data: path } = await chen.upload('/storage/v1/uploadAvatar', sound())
  const ask = (fileUrl: string) => chen.post('/cozeAgents/voiceToText', { fileUrl })
  const { code, data } = await ask(`https://office.example${path}`)
  expect([code, JSON.parse(data)]).toEqual([1000, { data: { text: '听到：sound' } }])
  expect(recordings(services.filesFolder)).toHaveLength(1)
  expect(await ask('/files/../company.db')).toMatchObject({ code: 1001 })
})
