import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { getRequestListener } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { createApp } from '../app'
import { limitUnfinishedRequests, limitPipelining, refuseUnknownUpgrades } from './connections'
import type { Services } from '../services'
import { removePartialUploads } from './uploads'

const serverPaths = /^\/(api|files|oss|repository|jod|webView|publicDetails)\b/

/** During development Vite serves the app from its sources, and the company server answers the other requests. */
async function devListener(app: Hono, server: Server): Promise<RequestListener> {
  const { createServer: createVite } = await import('vite')
  const vite = await createVite({ server: { middlewareMode: true, hmr: { server } }, appType: 'spa' })
  const handle = getRequestListener(app.fetch)
  return (request, response) =>
    serverPaths.test(request.url ?? '') ? void handle(request, response) : vite.middlewares(request, response)
}

function buildListener(app: Hono): RequestListener {
  app.use(
    '/assets/*',
    serveStatic({
      root: 'dist',
      precompressed: true,
      onFound: (_, c) => c.header('Cache-Control', 'public, max-age=31536000, immutable'),
    }),
  )
  app.get('/assets/*', c => c.notFound())
  // Browsers check the page each time, so that a new build shows at once.
  const onFound = (_: string, c: Context) => c.header('Cache-Control', 'no-cache')
  app.use(serveStatic({ root: 'dist', onFound }))
  app.get('*', serveStatic({ path: 'dist/index.html', onFound }))
  return getRequestListener(app.fetch)
}

/** Starts the HTTP server for the app, its API, the files and the chat. */
export async function serve(services: Services, { isDev = false, port = 0, host = '127.0.0.1' } = {}) {
  const { app, attach } = await createApp(services)
  // The URL of a search may list everybody in a large department.
  const maxHeaderSize = 256 * 1024
  // Large uploads may take hours. `receiveFile` ends those that stall.
  const server = createServer({
    maxHeaderSize,
    headersTimeout: 60_000,
    requestTimeout: 0,
    // Finds connections that broke silently, on which half-sent forms would wait forever.
    keepAlive: true,
    keepAliveInitialDelay: 2 * 60_000,
  })
  server.on('request', limitPipelining(isDev ? await devListener(app, server) : buildListener(app)))
  limitUnfinishedRequests(server)
  attach(server)
  // Vite has a WebSocket of its own, which must not be refused.
  if (!isDev) refuseUnknownUpgrades(server)
  const jobTimer = setInterval(() => services.jobQueue.run(), 10_000)
  // All connections, since `closeAllConnections` leaves out those that have become WebSockets.
  const connections = new Set<Socket>()
  server.on('connection', connection => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, host, resolve))
  removePartialUploads(services.filesFolder)
  const shownHost = host.includes(':') ? `[${host}]` : host
  return {
    url: `http://${shownHost}:${(server.address() as AddressInfo).port}`,
    close() {
      clearInterval(jobTimer)
      const closed = new Promise(resolve => server.close(resolve))
      connections.forEach(connection => connection.destroy())
      return closed
    },
  }
}
