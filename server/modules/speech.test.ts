import { readdirSync } from 'node:fs'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { expect, it } from 'vitest'
import { settings } from '../settings'
import { openCompany } from '../testing'

async function speak(speechService: string | undefined) {
  const { as, company, services } = await openCompany({ settings: { ...settings, speechService } })
  const body = new FormData()
  body.append('file', new File(['sound'], 'a.m4a'))
  const headers = { Authorization: as('chenyn').token }
  const response = await company.request('/api/office/meeting/recordingToText', {
    method: 'POST',
    headers,
    body,
  })
  expect(readdirSync(services.files)).toEqual([])
  return response.json()
}

it('hands a recording to the speech service and keeps nothing of it', async () => {
  const service = new Hono().post('/', async c => {
    const { file } = await c.req.parseBody()
    return c.json({ text: `听到：${await (file as File).text()}` })
  })
  const server = serve({ fetch: service.fetch, port: 0, hostname: '127.0.0.1' })
  await new Promise(resolve => server.on('listening', resolve))
  const { port } = server.address() as { port: number }
  expect(await speak(`http://127.0.0.1:${port}/`)).toMatchObject({ code: 1000, data: '听到：sound' })
  server.close()
  expect(await speak(undefined)).toMatchObject({ code: 1001, msg: '公司尚未开通语音识别' })
})
