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
const phone = z.object({ device })
const here = z.object({ device, camera: z.enum(['true', 'false']).transform(text => text === 'true') })
const link = z.object({
  device,
  to: id,
  description: z.object({ type: z.enum(['offer', 'answer']), sdp: z.string().max(64 * 1024) }),
})

/** How long (seconds) a phone may use the TURN servers. */
const longestCall = 24 * 3600

/** The TURN servers get a password that runs out and is the caller's own. */
function iceServers({ settings: { stun, turn, turnSecret }, now }: Services, user: string): IceServer[] {
  const username = `${Math.floor(now() / 1000) + longestCall}:${user}`
  const credential = createHmac('sha1', turnSecret).update(username).digest('base64')
  return [
    ...(stun.length ? [{ urls: stun }] : []),
    ...(turn.length ? [{ urls: turn, username, credential }] : []),
  ]
}

export function routes(services: Services) {
  const { calls, sessions } = services
  const sessionOf = (c: Context<RouteEnv>) => sessions.idOf(c.get('token'))
  /** Whoever takes part gets a password for the TURN servers. */
  function enter(c: Context<RouteEnv>, take: (userCode: string) => Call) {
    const { userCode } = c.get('user')
    const work = () => ({ call: take(userCode), iceServers: iceServers(services, userCode) })
    return change(c, work, { hasToken: true })
  }
  return new Hono<RouteEnv>()
    .post('/calls', async c => {
      const asked = await body(c, newCall)
      return enter(c, userCode => calls.start(userCode, sessionOf(c), asked))
    })
    .post('/calls/:id/answer', async c => {
      const { device } = await body(c, phone)
      return enter(c, userCode => calls.answer(userCode, sessionOf(c), device, c.req.param('id')))
    })
    .post('/calls/:id/refuse', c => change(c, () => calls.refuse(c.get('user').userCode, c.req.param('id'))))
    .post('/calls/:id/leave', async c => {
      const { device } = await body(c, phone)
      return change(c, () => calls.leave(c.get('user').userCode, device, c.req.param('id')))
    })
    .post('/calls/:id/link', async c =>
      ok(c, calls.link(c.get('user').userCode, c.req.param('id'), await body(c, link))),
    )
    .get('/calls/:id', c => ok(c, calls.follow(c.get('user').userCode, c.req.param('id'), query(c, here))))
}

/** Phones that have fallen silent are missed within a second. */
export function attach({ calls }: Services, server: Server) {
  calls.resume()
  const checking = setInterval(() => calls.check(), 1000)
  server.on('close', () => clearInterval(checking))
}
