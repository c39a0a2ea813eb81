import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { createCompany } from './app'
import { limitComing, oneByOne, refuseOthers } from './connections'
import type { Services } from './services'
import { removePartial } from './uploads'

const companyPaths = /^\/(api|files|oss|repository|jod|webView|publicDetails)\b/

/** While developing, Vite serves the app from its sources; the company server answers the rest. */
async function developing(company: Hono, server: Server): Promise<RequestListener> {
  const { createServer: createVite } = await import('vite')
  const vite = await createVite({ server: { middlewareMode: true, hmr: { server } }, appType: 'spa' })
  const answer = getRequestListener(company.fetch)
  return (request, response) =>
    companyPaths.test(request.url ?? '')
      ? void answer(request, response)
      : vite.middlewares(request, response)
}

function built(company: Hono): RequestListener {
  company.use(
    '/assets/*',
    serveStatic({
      root: 'dist',
      precompressed: true,
      onFound: (_, c) => c.header('Cache-Control', 'public, max-age=31536000, immutable'),
    }),
  )
  company.get('/assets/*', c => c.notFound())
  // Browsers ask for the page each time, so that a new build shows at once.
  const onFound = (_: string, c: Context) => c.header('Cache-Control', 'no-cache')
  company.use(serveStatic({ root: 'dist', onFound }))
  company.get('*', serveStatic({ path: 'dist/index.html', onFound }))
  return getRequestListener(company.fetch)
}

/** One process for the app, its API, the files and the chat. */
export async function serve(services: Services, { dev = false, port = 0, host = '127.0.0.1' } = {}) {
  const { company, attach } = await createCompany(services)
  // A search can name everyone of a large department in its address.
  const maxHeaderSize = 256 * 1024
  // A large file may take hours. `receiveFile` ends uploads that stand still.
  const server = createServer({
    maxHeaderSize,
    headersTimeout: 60_000,
    requestTimeout: 0,
    // A line may break without a word: half a form would wait for its rest for ever.
    keepAlive: true,
    keepAliveInitialDelay: 2 * 60_000,
  })
  server.on('request', oneByOne(dev ? await developing(company, server) : built(company)))
  limitComing(server)
  attach(server)
  // Vite has a connection of its own.
  if (!dev) refuseOthers(server)
  const ticking = setInterval(() => services.agenda.run(), 10_000)
  // The server's own `closeAllConnections` leaves out those that have become sockets.
  const connections = new Set<Socket>()
  server.on('connection', connection => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, host, resolve))
  removePartial(services.files)
  const shownHost = host.includes(':') ? `[${host}]` : host
  return {
    url: `http://${shownHost}:${(server.address() as AddressInfo).port}`,
    close() {
      clearInterval(ticking)
      const closed = new Promise(resolve => server.close(resolve))
      connections.forEach(connection => connection.destroy())
      return closed
    },
  }
}
