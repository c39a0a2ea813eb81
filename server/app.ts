import { readdirSync } from 'node:fs'
import type { Server } from 'node:http'
import type { HttpBindings } from '@hono/node-server'
import { Hono, type Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import { matchedRoutes } from 'hono/route'
import { secureHeaders } from 'hono/secure-headers'
import { yieldIfNeeded } from '../src/app/timing'
import { Refused, sessionExpired } from './http/responses'
import { markStreamedToDisk } from './http/connections'
import { replayResponses, isMultipart, idempotencyHeader } from './http/idempotency'
import type { RouteEnv, Services } from './services'
import type { DomainMigrations } from './storage/migrations'
import { clientAddress, appOrigins } from './settings'
import { eventLoopTick, waitForTurn, waitSeveralTicks } from './queues'
import { takesFile } from './http/uploads'

/** Exports of a file in `modules/`, which adds a business domain to the server. */
export interface Module extends DomainMigrations<Services> {
  /** Middleware that closes routes to some users. It runs before the `routes` of all modules. */
  guards?: (services: Services) => Hono<RouteEnv>
  /** Routes under /api that need a session. The user is `c.get('user')`. */
  routes?: (services: Services) => Hono<RouteEnv>
  /** Routes under /api that need no session. */
  openRoutes?: (services: Services) => Hono<RouteEnv>
  /** Routes that browsers open directly: files, pictures, pages. */
  pages?: (services: Services) => Hono
  /** Adds handlers for WebSockets to the HTTP server. */
  attach?: (services: Services, server: Server) => void
}

const modulesFolder = new URL('modules/', import.meta.url)

const loadModules = (): Promise<Module[]> =>
  Promise.all(
    readdirSync(modulesFolder)
      .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
      .sort()
      .map(file => import(new URL(file, modulesFolder).href)),
  )

const maxBodySize = 4 * 1024 * 1024
/** In bytes. For requests without a session, such as sign-ins. */
const maxSignedOutBodySize = 64 * 1024

/** Reads and drops a body of up to 64 MB, since phones only read the response after sending the whole body. */
async function discardBody({ req }: Context) {
  const isDroppable = Number(req.header('Content-Length')) <= 64 * 1024 * 1024
  if (isDroppable && !req.raw.body?.locked) await req.raw.body?.pipeTo(new WritableStream())
}

async function tooLarge(c: Context) {
  await discardBody(c)
  return c.json({ code: 1001, msg: '内容过大' })
}

/**
 * Waits for the request's turn, and returns whether its connection has closed since. Such a request delays no others,
 * and must not run: strangers who send requests and disconnect would fill the memory with them.
 */
async function hasClosedBeforeTurn({ env }: Context, queue: string) {
  const socket = (env as Partial<HttpBindings> | undefined)?.incoming?.socket
  await waitForTurn(queue, () => (socket?.destroyed ? yieldIfNeeded() : waitSeveralTicks()))
  return !!socket?.destroyed
}

function createApi(modules: Module[], services: Services) {
  const api = new Hono<RouteEnv>()
  // Compression makes a page of a list six times smaller.
  api.use(compress({ encoding: 'gzip', threshold: 4096 }))
  api.use(cors({ origin: appOrigins, allowHeaders: ['Authorization', 'Content-Type', idempotencyHeader] }))
  // Proxies must not cache one user's data for others.
  api.use((c, next) => {
    c.header('Cache-Control', 'private')
    return next()
  })
  const signedInLimit = bodyLimit({ maxSize: maxBodySize, onError: tooLarge })
  const signedOutLimit = bodyLimit({
    maxSize: maxSignedOutBodySize,
    async onError(c) {
      // The session may have expired while the user wrote a long form. Then the user has to sign in again.
      if (!c.req.header('Authorization')) return tooLarge(c)
      await discardBody(c)
      throw sessionExpired()
    },
  })
  api.use(async (c, next) => {
    const { sessions, settings } = services
    const sessionId = sessions.idOf(c.req.header('Authorization') ?? '')
    const userId = sessions.use(sessionId)
    // Signed-in users wait for one tick only: more ticks delayed pages with many requests by 50 % under load.
    const isSignedIn = userId && !sessions.isGuest(sessionId)
    if (isSignedIn) await waitForTurn(userId, eventLoopTick)
    else if (await hasClosedBeforeTurn(c, clientAddress(c, settings))) return c.body(null)
    if (isMultipart(c) && matchedRoutes(c).some(({ handler }) => handler === takesFile)) {
      markStreamedToDisk((c.env as Partial<HttpBindings> | undefined)?.incoming)
      return next()
    }
    return userId ? signedInLimit(c, next) : signedOutLimit(c, next)
  })
  api.use((c, next) => {
    c.set('services', services)
    services.jobQueue.run()
    return next()
  })
  api.use(replayResponses(services))

  for (const { openRoutes } of modules) if (openRoutes) api.route('/', openRoutes(services))

  api.use(async (c, next) => {
    const token = c.req.header('Authorization') ?? ''
    const userId = services.sessions.userIdOf(token)
    const user = userId && services.people.user(userId)
    if (!user) throw sessionExpired()
    c.set('user', user)
    c.set('token', token)
    await next()
  })

  for (const { guards } of modules) if (guards) api.route('/', guards(services))
  for (const { routes } of modules) if (routes) api.route('/', routes(services))
  return api
}

/** Creates the server without opening a port. Tests send their requests to `app` directly. */
export async function createApp(services: Services) {
  const modules = await loadModules()
  services.migrations.run(services, modules)

  const app = new Hono()
  app.onError((error, c) => {
    if (error instanceof Refused) return c.json({ code: error.code, msg: error.message, field: error.field })
    // Disconnected phones are not logged: writing thousands of errors at once slowed down the others.
    const hasDisconnected = (error as NodeJS.ErrnoException).code === 'ECONNRESET'
    if (!hasDisconnected) console.error(c.req.method, c.req.path, error)
    return c.json({ code: 500, msg: '服务器异常，请重试！' })
  })
  app.use(
    secureHeaders({
      contentSecurityPolicy: {
        defaultSrc: ["'self'"],
        scriptSrc: ["'self'"],
        styleSrc: ["'self'", "'unsafe-inline'"],
        imgSrc: ["'self'", 'data:', 'blob:', 'https:'],
        mediaSrc: ["'self'", 'data:', 'blob:', 'https:'],
        fontSrc: ["'self'", 'data:'],
        connectSrc: ["'self'", 'ws:', 'wss:'],
        frameSrc: ["'self'", 'https:'],
        // For documents of the cloud drive.
        objectSrc: ["'self'"],
        baseUri: ["'self'"],
        // The phone app shows pages of this server in its web view.
        frameAncestors: ["'self'", ...appOrigins],
      },
      // Without `includeSubDomains`: the company's other sites may have no https.
      strictTransportSecurity: 'max-age=15552000',
      xFrameOptions: false,
      crossOriginResourcePolicy: 'cross-origin',
      // Turned off, since browsers would start another process for the app, which delays the first screen. The header
      // keeps other sites from navigating the app away, which `openLink` already prevents.
      crossOriginOpenerPolicy: false,
      // Pages that show texts by users set a stricter policy, which has to stay.
      overwrite: false,
    }),
  )
  app.route('/api', createApi(modules, services))
  app.all('/api/*', c => c.json({ code: 1001, msg: '接口不存在' }))
  app.use(async (c, next) => {
    if (await hasClosedBeforeTurn(c, c.req.path)) return c.body(null)
    await next()
  })
  for (const { pages } of modules) if (pages) app.route('/', pages(services))

  const attach = (server: Server) => {
    for (const module of modules) module.attach?.(services, server)
  }
  return { app, attach }
}
