import type { IncomingMessage, RequestListener, Server } from 'node:http'
import type { Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { settings, shells } from './settings'

const timeToLogIn = 10_000
const silence = 30_000
/** Bytes. Before its login a phone says no more than who is there. */
const longestLogin = 64 * 1024

/** Whether a page of another site connects. Only browsers name the site. */
function isForeign({ headers: { origin, host } }: IncomingMessage) {
  if (!origin || shells.includes(origin)) return false
  const own = [`http://${host}`, `https://${host}`]
  if (settings.publicUrl) own.push(new URL(settings.publicUrl).origin)
  return !own.includes(origin)
}

function refuse(stream: Duplex, status: string) {
  // Whoever asked may be gone.
  stream.on('error', () => {})
  stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`, () => stream.destroy())
}

const taken = new WeakSet<Duplex>()

/** Closes connections to addresses that nobody has taken before. */
export const refuseOthers = (server: Server) =>
  server.on('upgrade', (_, stream) => {
    if (!taken.has(stream)) refuse(stream, '404 Not Found')
  })

/** Bytes of requests that are still coming in, of all together. They lie in the memory. */
const mostComing = 128 * 1024 * 1024
/** One that began so is nobody's form. */
const shortRequest = 16 * 1024
/** Milliseconds. */
const betweenLooks = 250

/** Requests whose content goes to the disk as it comes. */
const toDisk = new WeakSet<IncomingMessage>()
export const goesToDisk = (request?: IncomingMessage) => void (request && toDisk.add(request))

/** By connection: the request that is coming in, and the bytes that came before it. */
const coming = new Map<Socket, { before: number; request?: IncomingMessage }>()

function follow(socket: Socket) {
  const begin = () => coming.set(socket, { before: socket.bytesRead })
  begin()
  socket.on('close', () => coming.delete(socket))
  return begin
}

/** Closes the longest of the requests that nobody ends, once they fill the memory: it took 300 to hold a gigabyte. */
export function limitComing(server: Server) {
  server.on('connection', follow)
  // `takeConnections` follows those of phones.
  server.on('upgrade', ({ socket }) => coming.delete(socket))
  server.on('request', request => {
    const { socket } = request
    const place = coming.get(socket)
    if (!place) return
    place.request = request
    request.on('close', () => {
      // The next one may have begun.
      if (place.request === request) Object.assign(place, { before: socket.bytesRead, request: undefined })
    })
  })
  const look = setInterval(() => {
    const unfinished = [...coming]
      .filter(([, { request }]) => !request || !toDisk.has(request))
      .map(([socket, { before }]) => ({ socket, size: socket.bytesRead - before }))
      .filter(({ size }) => size > shortRequest)
    let sum = unfinished.reduce((sum, { size }) => sum + size, 0)
    if (sum <= mostComing) return
    for (const { socket, size } of unfinished.sort((one, other) => other.size - one.size)) {
      socket.destroy()
      sum -= size
      if (sum <= mostComing / 2) return
    }
  }, betweenLooks)
  server.on('close', () => clearInterval(look))
}

/** Requests of one connection that wait for their answers. Browsers, phones and proxies send one after the other. */
const mostAtOnce = 10

/** Closes connections on which somebody asks on and on without reading: the answers would fill the memory. */
export function oneByOne(listen: RequestListener): RequestListener {
  const waiting = new WeakMap<Socket, number>()
  return (request, response) => {
    const { socket } = request
    const count = (waiting.get(socket) ?? 0) + 1
    if (count > mostAtOnce) return void socket.destroy()
    waiting.set(socket, count)
    response.on('close', () => waiting.set(socket, waiting.get(socket)! - 1))
    return listen(request, response)
  }
}

/**
 * Takes the connections that phones open at an address. `welcome` calls `letIn` once it knows who is there.
 * A connection is closed after 10 s without a login, and after 30 to 60 s in which nothing came from the phone.
 */
export function takeConnections(
  server: Server,
  { address, largestFrame }: { address: string; largestFrame: number },
  welcome: (phone: WebSocket, letIn: () => void) => void,
) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: largestFrame })
  const heard = new WeakSet<WebSocket>()
  server.on('upgrade', (request, stream, head) => {
    if (request.url !== address) return
    taken.add(stream)
    if (isForeign(request)) return refuse(stream, '403 Forbidden')
    sockets.handleUpgrade(request, stream, head, phone => {
      const late = setTimeout(() => phone.terminate(), timeToLogIn)
      let size = 0
      const measure = (part: Buffer) => {
        size += part.length
        if (size > longestLogin) phone.terminate()
      }
      stream.on('data', measure)
      const letIn = () => {
        clearTimeout(late)
        stream.off('data', measure)
      }
      phone.on('message', follow(stream as Socket))
      heard.add(phone)
      // Behind a long message, or before one has left, an answer to the ping would come too late.
      stream.on('data', () => heard.add(phone))
      phone.on('close', letIn)
      phone.on('error', () => phone.terminate())
      welcome(phone, letIn)
    })
  })
  // Phones answer a ping by themselves, also while the app is in the background and its timers rest.
  const check = setInterval(() => {
    for (const phone of sockets.clients)
      if (heard.delete(phone)) phone.ping()
      else phone.terminate()
  }, silence)
  server.on('close', () => clearInterval(check))
}
