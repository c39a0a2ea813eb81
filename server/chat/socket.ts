import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'
import type { WireAnswer, WireRequest } from '../../src/chat/client/protocol'
import { CODE } from '../../src/chat/client/types'
import type { Chat } from './chat'
import { ChatRefusal } from './failure'
import { operationsOf, type Operations } from './operations'
import type { Phone } from './phones'

export const chatPath = '/api/chat'

const largestFrame = 4 * 1024 * 1024
const timeToLogIn = 10_000
const silence = 30_000

/** Takes the chat's connections from the company's server. */
export function attachChat(chat: Chat, server: Server) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: largestFrame })
  const operations = operationsOf(chat)
  server.on('upgrade', (request, stream, head) => {
    if (new URL(request.url ?? '', 'http://company').pathname !== chatPath) return
    sockets.handleUpgrade(request, stream, head, socket => {
      heard.add(socket)
      socket.on('pong', () => heard.add(socket))
      serveSocket(chat, operations, socket)
    })
  })

  // A phone that went without a word is let go: it fetches what it missed when it is back.
  const heard = new WeakSet<WebSocket>()
  const check = setInterval(() => {
    for (const socket of sockets.clients)
      if (heard.delete(socket)) socket.ping()
      else socket.terminate()
  }, silence)
  server.on('close', () => clearInterval(check))
}

function serveSocket(chat: Chat, operations: Operations, socket: WebSocket) {
  let phone: Phone | undefined
  const late = setTimeout(() => socket.terminate(), timeToLogIn)
  const send = (frame: string) => socket.send(frame)

  function logIn({ id, data }: WireRequest) {
    const { userID, userSig } = (data ?? {}) as Record<string, unknown>
    const state =
      typeof userID === 'string' && typeof userSig === 'string' && chat.profiles.find(userID)
        ? chat.signatures.check(userID, userSig)
        : 'wrong'
    const refuse = (code: number, message: string) => {
      send(JSON.stringify({ items: [{ id, code, message }] }))
      socket.close()
    }
    if (state === 'wrong') return refuse(CODE.SIGNATURE_WRONG, '聊天账号无效，请重新登录')
    if (state === 'expired') return refuse(CODE.SIGNATURE_EXPIRED, '聊天登录已过期')
    clearTimeout(late)
    phone = { user: userID as string, live: false, send }
    chat.phones.add(phone)
    chat.phones.answer(phone, { id, code: 0 })
  }

  function answer({ id, name, data }: WireRequest, phone: Phone): WireAnswer {
    if (!Object.hasOwn(operations, name)) return { id, code: CODE.WRONG_REQUEST, message: '不支持的操作' }
    try {
      return { id, code: 0, data: operations[name as keyof Operations](data, phone) ?? null }
    } catch (error) {
      if (error instanceof ChatRefusal) return { id, code: error.code, message: error.message }
      console.error('chat', name, error)
      return { id, code: CODE.WRONG_REQUEST, message: '服务器异常，请重试！' }
    }
  }

  socket.on('message', text => {
    let request: WireRequest
    try {
      request = JSON.parse(String(text))
    } catch {
      return socket.close()
    }
    if (!phone) return request.name === 'login' ? logIn(request) : socket.close()
    chat.phones.answer(phone, answer(request, phone))
  })
  socket.on('close', () => {
    clearTimeout(late)
    if (phone) chat.phones.remove(phone)
  })
  socket.on('error', () => socket.terminate())
}
