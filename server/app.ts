import { readdirSync } from 'node:fs'
import type { Server } from 'node:http'
import type { HttpBindings } from '@hono/node-server'
import { Hono, type Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import { matchedRoutes } from 'hono/route'
import { secureHeaders } from 'hono/secure-headers'
import { Refused, sessionOver } from './answers'
import { goesToDisk } from './connections'
import { answerOnce, bringsFile, markHeader } from './repeats'
import type { CompanyEnv, Services } from './services'
import type { DomainSteps } from './steps'
import { phoneAddress, shells } from './settings'
import { aRound, turnOf } from './turns'
import { takesFile } from './uploads'

/** One business domain of the server: a file of `modules/`. */
export interface Module extends DomainSteps<Services> {
  /** Who may not come to which addresses under /api. It holds for the routes of all modules. */
  guards?: (services: Services) => Hono<CompanyEnv>
  /** Routes under /api for the signed-in: the caller stands in `c.get('user')`. */
  routes?: (services: Services) => Hono<CompanyEnv>
  /** Routes under /api that need no session. */
  openRoutes?: (services: Services) => Hono<CompanyEnv>
  /** What a browser opens by its address: files, pictures, pages. */
  pages?: (services: Services) => Hono
  /** Takes part in the running server, for connections that stay open. */
  attach?: (services: Services, server: Server) => void
}

const folder = new URL('modules/', import.meta.url)

const loadModules = (): Promise<Module[]> =>
  Promise.all(
    readdirSync(folder)
      .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
      .sort()
      .map(file => import(new URL(file, folder).href)),
  )

const largestBody = 4 * 1024 * 1024
/** Whoever has no session only says who they are. */
const strangersLargestBody = 64 * 1024

/** Phones read no answer while they send: up to 64 MB is read, and dropped. */
async function readPast({ req }: Context) {
  const isShort = Number(req.header('Content-Length')) <= 64 * 1024 * 1024
  if (isShort && !req.raw.body?.locked) await req.raw.body?.pipeTo(new WritableStream())
}

async function tooLarge(c: Context) {
  await readPast(c)
  return c.json({ code: 1001, msg: '内容过大' })
}

/** Every answer has `code`, `msg` and `data`; refusals too. */
function createApi(modules: Module[], services: Services) {
  const api = new Hono<CompanyEnv>()
  // Packed, a page of a list is a sixth as long.
  api.use(compress({ encoding: 'gzip', threshold: 4096 }))
  api.use(cors({ origin: shells, allowHeaders: ['Authorization', 'Content-Type', markHeader] }))
  // Proxies must not cache one user's data for others.
  api.use((c, next) => {
    c.header('Cache-Control', 'private')
    return next()
  })
  const limit = bodyLimit({ maxSize: largestBody, onError: tooLarge })
  const strangersLimit = bodyLimit({
    maxSize: strangersLargestBody,
    async onError(c) {
      // A session may have ended while its user wrote a long form.
      if (!c.req.header('Authorization')) return tooLarge(c)
      await readPast(c)
      throw sessionOver()
    },
  })
  api.use(async (c, next) => {
    const { sessions, settings } = services
    const session = sessions.idOf(c.req.header('Authorization') ?? '')
    const userId = sessions.use(session)
    // While many work, a page that asks much would wait half as long again with more than a round.
    const isKnown = userId && !sessions.isGuests(session)
    await turnOf(isKnown ? userId : phoneAddress(c, settings), isKnown ? aRound : undefined)
    if (bringsFile(c) && matchedRoutes(c).some(({ handler }) => handler === takesFile)) {
      goesToDisk((c.env as Partial<HttpBindings> | undefined)?.incoming)
      return next()
    }
    return userId ? limit(c, next) : strangersLimit(c, next)
  })
  api.use((c, next) => {
    c.set('services', services)
    services.agenda.run()
    return next()
  })
  api.use(answerOnce(services))

  for (const { openRoutes } of modules) if (openRoutes) api.route('/', openRoutes(services))

  api.use(async (c, next) => {
    const token = c.req.header('Authorization') ?? ''
    const userId = services.sessions.userOf(token)
    const user = userId && services.people.user(userId)
    if (!user) throw sessionOver()
    c.set('user', user)
    c.set('token', token)
    await next()
  })

  for (const { guards } of modules) if (guards) api.route('/', guards(services))
  for (const { routes } of modules) if (routes) api.route('/', routes(services))
  return api
}

/** The company server without its port: tests send requests to this object. */
export async function createCompany(services: Services) {
  const modules = await loadModules()
  services.steps.run(services, modules)

  const company = new Hono()
  company.onError((error, c) => {
    if (error instanceof Refused) return c.json({ code: error.code, msg: error.message, field: error.field })
    // The phone has lost its connection. Of thousands at once, each line held up the others.
    const isGone = (error as NodeJS.ErrnoException).code === 'ECONNRESET'
    if (!isGone) console.error(c.req.method, c.req.path, error)
    return c.json({ code: 500, msg: '服务器异常，请重试！' })
  })
  company.use(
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
        // Documents of the drive.
        objectSrc: ["'self'"],
        baseUri: ["'self'"],
        // The phone shells show pages of this server in their web view.
        frameAncestors: ["'self'", ...shells],
      },
      xFrameOptions: false,
      crossOriginResourcePolicy: 'cross-origin',
      // With this header the first screen is slower: browsers start another process for it. It would keep foreign
      // pages from leading the app elsewhere, which `openLink` does already.
      crossOriginOpenerPolicy: false,
      // Pages with what people wrote allow less.
      overwrite: false,
    }),
  )
  company.route('/api', createApi(modules, services))
  company.all('/api/*', c => c.json({ code: 1001, msg: '接口不存在' }))
  company.use(async (c, next) => {
    await turnOf(c.req.path)
    await next()
  })
  for (const { pages } of modules) if (pages) company.route('/', pages(services))

  const attach = (server: Server) => {
    for (const module of modules) module.attach?.(services, server)
  }
  return { company, attach }
}
