import { createHash } from 'node:crypto'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'

/** Returns a text that is different for each sound. */
export const fakeTranscript = async (sound: Blob) =>
  `听到${createHash('md5')
    .update(new Uint8Array(await sound.arrayBuffer()))
    .digest('hex')}`

/** Replaces the speech service. `isAway` simulates a failure. */
export async function startFakeSpeech() {
  const speech = { isAway: false, address: '', close: () => void server.close() }
  const app = new Hono().post('/', async c => {
    const { file } = await c.req.parseBody()
    return speech.isAway ? c.body(null, 503) : c.json({ text: await fakeTranscript(file as File) })
  })
  const server = serve({ fetch: app.fetch, port: 0, hostname: '127.0.0.1' })
  await once(server, 'listening')
  speech.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  return speech
}
