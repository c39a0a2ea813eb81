import { createHmac } from 'node:crypto'
import type { Server } from 'node:http'
import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { Call, IceServer } from '../../src/api/records/calls'
import { body, change, ok, query } from '../http/responses'
import type { RouteEnv, Services } from '../services'

const id = z.string().max(128)
const callID = z.string().regex(/^[\w-]{8,64}$/)
const device = id.min(1)

const newCall = z.object({
  id: callID,
  device,
  groupID: id.optional(),
  userIDs: z.array(id).max(500),
  isVideo: z.boolean(),
})
const deviceForm = z.object({ device })
const heartbeatForm = z.object({
  device,
  camera: z.enum(['true', 'false']).transform(text => text === 'true'),
})
const linkForm = z.object({
  device,
  to: id,
  description: z.object({ type: z.enum(['offer', 'answer']), sdp: z.string().max(64 * 1024) }),
})

/** In seconds. */
const turnPasswordLifetime = 24 * 3600

/** The password for the TURN servers expires, and is only for this user. */
function iceServers({ settings: { stun, turn, turnSecret }, now }: Services, user: string): IceServer[] {
  const username = `${Math.floor(now() / 1000) + turnPasswordLifetime}:${user}`
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64')
  return [
    ...(stun.length ? [{ urls: stun }] : []),
    ...(turn.length ? [{ urls: turn, username, credential }] : []),
  ]
}

export function routes(services: Services) {
  const { calls, sessions } = services
  const sessionOf = (c: Context<RouteEnv>) => sessions.idOf(c.get('token'))
  /** Adds the ICE servers to the response, for people who join a call. */
  function joinCall(c: Context<RouteEnv>, join: (userCode: string) => Call) {
    const { userCode } = c.get('user')
    const work = () => ({ call: join(userCode), iceServers: iceServers(services, userCode) })
    return change(c, work, { hasToken: true })
  }
  return new Hono<RouteEnv>()
    .post('/calls', async c => {
      const form = await body(c, newCall)
      return joinCall(c, userCode => calls.start(userCode, sessionOf(c), form))
    })
    .post('/calls/:id/answer', async c => {
      const { device } = await body(c, deviceForm)
      return joinCall(c, userCode => calls.answer(userCode, sessionOf(c), device, c.req.param('id')))
    })
    .post('/calls/:id/refuse', c => change(c, () => calls.refuse(c.get('user').userCode, c.req.param('id'))))
    .post('/calls/:id/leave', async c => {
      const { device } = await body(c, deviceForm)
      return change(c, () => calls.leave(c.get('user').userCode, device, c.req.param('id')))
    })
    .post('/calls/:id/link', async c =>
      ok(c, calls.link(c.get('user').userCode, c.req.param('id'), await body(c, linkForm))),
    )
    .get('/calls/:id', c =>
      ok(c, calls.heartbeat(c.get('user').userCode, c.req.param('id'), query(c, heartbeatForm))),
    )
}

/** Restores calls, and removes absent participants every second. */
export function attach({ calls }: Services, server: Server) {
  calls.resume()
  const timer = setInterval(() => calls.removeAbsent(), 1000)
  server.on('close', () => clearInterval(timer))
}
