import type { IncomingMessage, RequestListener, Server } from 'node:http'
import type { Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { settings, appOrigins } from '../settings'

const loginTimeout = 10_000
const pingInterval = 30_000
/** Bytes that a phone may send before it has logged in. */
const maxLoginSize = 64 * 1024

/** Whether the request comes from a page of another site. Only browsers send an origin. */
function isFromOtherSite({ headers: { origin, host } }: IncomingMessage) {
  if (!origin || appOrigins.includes(origin)) return false
  const ownOrigins = [`http://${host}`, `https://${host}`]
  if (settings.publicUrl) ownOrigins.push(new URL(settings.publicUrl).origin)
  return !ownOrigins.includes(origin)
}

function refuse(stream: Duplex, status: string) {
  // The client may have disconnected. An error without a handler would end the server.
  stream.on('error', () => {})
  stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`, () => stream.destroy())
}

const acceptedStreams = new WeakSet<Duplex>()

/** Refuses WebSockets at paths without a handler. Call this after all calls of `acceptWebSockets`. */
export const refuseUnknownUpgrades = (server: Server) =>
  server.on('upgrade', (_, stream) => {
    if (!acceptedStreams.has(stream)) refuse(stream, '404 Not Found')
  })

/** Maximum size of all unfinished requests together, in bytes. They are kept in memory. */
const maxUnfinishedSize = 128 * 1024 * 1024
/** In bytes. Unfinished requests up to this size are neither counted nor closed. */
const maxIgnoredSize = 16 * 1024
/** In ms. */
const checkInterval = 250

/** Uploads, which `limitUnfinishedRequests` ignores: their bodies are streamed to the disk. */
const streamedToDisk = new WeakSet<IncomingMessage>()
export const markStreamedToDisk = (request?: IncomingMessage) => void (request && streamedToDisk.add(request))

/** By connection. `bytesBefore` is the number of bytes received before the request. */
const unfinishedRequests = new Map<Socket, { bytesBefore: number; request?: IncomingMessage }>()

function trackRequests(socket: Socket) {
  const startRequest = () => {
    // The last messages may come after the connection has closed. Then nothing would remove the socket any more.
    if (!socket.destroyed) unfinishedRequests.set(socket, { bytesBefore: socket.bytesRead })
  }
  startRequest()
  socket.on('close', () => unfinishedRequests.delete(socket))
  return startRequest
}

/** Closes the largest unfinished requests when all together take too much memory: 300 of them took a gigabyte. */
export function limitUnfinishedRequests(server: Server) {
  server.on('connection', trackRequests)
  // `acceptWebSockets` tracks the messages of WebSockets.
  server.on('upgrade', ({ socket }) => unfinishedRequests.delete(socket))
  server.on('request', request => {
    const { socket } = request
    const trackedRequest = unfinishedRequests.get(socket)
    if (!trackedRequest) return
    trackedRequest.request = request
    request.on('close', () => {
      // The next request on this connection may have begun.
      if (trackedRequest.request === request)
        Object.assign(trackedRequest, { bytesBefore: socket.bytesRead, request: undefined })
    })
  })
  const timer = setInterval(() => {
    const pending = [...unfinishedRequests]
      .filter(([, { request }]) => !request || !streamedToDisk.has(request))
      .map(([socket, { bytesBefore }]) => ({ socket, size: socket.bytesRead - bytesBefore }))
      .filter(({ size }) => size > maxIgnoredSize)
    let totalSize = pending.reduce((sum, { size }) => sum + size, 0)
    if (totalSize <= maxUnfinishedSize) return
    for (const { socket, size } of pending.sort((one, other) => other.size - one.size)) {
      socket.destroy()
      totalSize -= size
      if (totalSize <= maxUnfinishedSize / 2) return
    }
  }, checkInterval)
  server.on('close', () => clearInterval(timer))
}

/** Maximum number of unanswered requests on a connection. Browsers, phones and proxies send one at a time. */
const maxPipelined = 10

/** Closes connections with too many unanswered requests: responses that no client reads would fill the memory. */
export function limitPipelining(handle: RequestListener): RequestListener {
  const unansweredCounts = new WeakMap<Socket, number>()
  return (request, response) => {
    const { socket } = request
    const count = (unansweredCounts.get(socket) ?? 0) + 1
    if (count > maxPipelined) return void socket.destroy()
    unansweredCounts.set(socket, count)
    response.on('close', () => unansweredCounts.set(socket, unansweredCounts.get(socket)! - 1))
    return handle(request, response)
  }
}

/**
 * Accepts WebSockets at a path. `onConnection` has to call `onLogin` once the user is known. Connections are closed
 * after 10 s without a login, and after 30 to 60 s without any data from the phone.
 */
export function acceptWebSockets(
  server: Server,
  { path, maxFrameSize }: { path: string; maxFrameSize: number },
  onConnection: (phone: WebSocket, onLogin: () => void) => void,
) {
  const socketServer = new WebSocketServer({
    noServer: true,
    maxPayload: maxFrameSize,
    // One message per tick. A phone that sends thousands at once would block the server, and fill its memory.
    allowSynchronousEvents: false,
  })
  const responsivePhones = new WeakSet<WebSocket>()
  server.on('upgrade', (request, stream, head) => {
    if (request.url !== path) return
    acceptedStreams.add(stream)
    if (isFromOtherSite(request)) return refuse(stream, '403 Forbidden')
    socketServer.handleUpgrade(request, stream, head, phone => {
      const loginTimer = setTimeout(() => phone.terminate(), loginTimeout)
      let receivedSize = 0
      const limitSize = (chunk: Buffer) => {
        receivedSize += chunk.length
        if (receivedSize > maxLoginSize) phone.terminate()
      }
      stream.on('data', limitSize)
      const onLogin = () => {
        clearTimeout(loginTimer)
        stream.off('data', limitSize)
      }
      phone.on('message', trackRequests(stream as Socket))
      responsivePhones.add(phone)
      // Any data shows that the phone is alive: a long message in either direction can delay the response to a ping.
      stream.on('data', () => responsivePhones.add(phone))
      phone.on('close', onLogin)
      phone.on('error', () => phone.terminate())
      onConnection(phone, onLogin)
    })
  })
  // Phones respond to pings even if the app is in the background and its timers are paused.
  const pingTimer = setInterval(() => {
    for (const phone of socketServer.clients)
      // Responses of a paused phone are not read.
      if (responsivePhones.delete(phone) || phone.isPaused) phone.ping()
      else phone.terminate()
  }, pingInterval)
  server.on('close', () => clearInterval(pingTimer))
}
