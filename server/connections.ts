import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'

const timeToLogIn = 10_000
const silence = 30_000

/**
 * Takes the connections that phones open at an address. `welcome` calls `letIn` once it knows who is there.
 * Who does not say so soon, or goes without a word, is let go.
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
    sockets.handleUpgrade(request, stream, head, phone => {
      const late = setTimeout(() => phone.terminate(), timeToLogIn)
      const letIn = () => clearTimeout(late)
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
