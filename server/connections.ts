import type { IncomingMessage, Server } from 'node:http'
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

/**
 * Takes the connections that phones open at an address. `welcome` calls `letIn` once it knows who is there.
 * A connection is closed after 10 s without a login, and after 30 to 60 s in which the phone answered nothing.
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
      heard.add(phone)
      phone.on('pong', () => heard.add(phone))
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
