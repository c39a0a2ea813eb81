import type { Server } from 'node:http'
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { maxFrameSize, maxRequestLength } from '../../src/chat/client/protocol'
import { CODE } from '../../src/chat/client/types'
import type { SocketResponse } from '../../src/platform/reconnectingSocket'
import { readJson } from '../http/responses'
import { acceptWebSockets } from '../http/connections'
import { eventLoopTick, queueLength, waitForTurn } from '../queues'
import { signInRequired } from '../http/refused'
import type { Chat } from './chat'
import { isReadOnly, operationsOf, type Operations } from './operations'
import type { Phone, FramePart } from './phones'
import { ChatRefusal } from './refusals'

const path = '/api/chat'
/** Memory that an unsent part of a frame takes beside its content, in bytes. */
const partOverhead = 1000
/** Per user. The requests of closed connections also wait, so a client that reconnects without pause adds more. */
const maxWaitingRequests = 100_000

const requestForm = z.object({ id: z.number(), name: z.string(), data: z.unknown().optional() })
const accountForm = z.object({
  userID: z.string(),
  userSig: z.string(),
  device: z.string().max(128).default(''),
})
type Request = z.output<typeof requestForm>

export function attachChat(chat: Chat, server: Server) {
  const operations = operationsOf(chat)
  acceptWebSockets(server, { path, maxFrameSize }, (socket, onLogin) =>
    serveSocket(chat, operations, socket, onLogin),
  )
}

function serveSocket(chat: Chat, operations: Operations, socket: WebSocket, onLogin: () => void) {
  let phone: Phone | undefined
  let session = ''
  let isGuest = false
  let hasBroadcast = false
  let unsentParts = 0
  const onSent = () => void unsentParts--
  function send(...frame: FramePart[]) {
    const last = frame.length - 1
    unsentParts += frame.length
    frame.forEach((part, index) => socket.send(part, { binary: false, fin: index === last }, onSent))
  }

  const bufferedBytes = () => socket.bufferedAmount + unsentParts * partOverhead
  const disconnect = () => socket.terminate()

  function logIn({ id, data }: Request) {
    const credentials = accountForm.safeParse(data).data
    const sessionId =
      credentials &&
      chat.profiles.isActive(credentials.userID) &&
      chat.signatures.sessionOf(credentials.userID, credentials.userSig)
    const refuse = (code: number, message: string) => {
      send(JSON.stringify({ items: [{ id, code, message }] }))
      socket.close()
    }
    if (!sessionId) return refuse(CODE.SIGNATURE_WRONG, '聊天账号无效，请重新登录')
    if (!chat.sessions.use(sessionId)) return refuse(CODE.SIGNATURE_EXPIRED, '聊天登录已过期')
    onLogin()
    session = sessionId
    isGuest = chat.sessions.isGuest(session)
    socket.on(
      'close',
      chat.sessions.onEnd(session, () => socket.close()),
    )
    phone = {
      user: credentials.userID,
      device: credentials.device,
      session,
      isLive: false,
      send,
      bufferedBytes,
      disconnect,
    }
    chat.phones.add(phone)
    chat.phones.respond(phone, { id, code: 0, data: { now: chat.now() } })
  }

  function runOperation({ id, name, data }: Request, phone: Phone): SocketResponse {
    if (!Object.hasOwn(operations, name)) return { id, code: CODE.WRONG_REQUEST, message: '不支持的操作' }
    if (isGuest && !isReadOnly(name)) return { id, code: CODE.NOT_ALLOWED, message: signInRequired }
    try {
      return { id, code: 0, data: operations[name as keyof Operations](data, phone) ?? null }
    } catch (error) {
      if (error instanceof ChatRefusal) return { id, code: error.code, message: error.message }
      console.error('chat', name, error)
      return { id, code: CODE.WRONG_REQUEST, message: '服务器异常，请重试！' }
    }
  }

  function handleMessage(text: string) {
    try {
      handleRequest(text)
    } catch (error) {
      console.error('chat', error)
      socket.close()
    }
  }

  function handleRequest(text: string) {
    const request = text.length <= maxRequestLength && requestForm.safeParse(readJson(text)).data
    if (!request) return socket.close()
    if (!phone) return request.name === 'login' ? logIn(request) : socket.close()
    // Checked each time, since the session may expire in the meantime.
    if (!chat.sessions.use(session)) return socket.close()
    chat.phones.respond(phone, runOperation(request, phone))
    hasBroadcast = chat.phones.hasManyQueued()
  }

  /**
   * After a message to thousands of phones, the sender's next request waits until most have it. Otherwise the waiting
   * frames would fill the memory.
   */
  async function waitForBroadcast() {
    do await eventLoopTick()
    while (hasBroadcast && chat.phones.hasManyDelayed())
  }

  let waitingCount = 0
  socket.on('message', text => {
    if (phone && queueLength(phone.user) > maxWaitingRequests) return disconnect()
    const turn = phone && waitForTurn(phone.user, waitForBroadcast)
    if (!turn) return handleMessage(String(text))
    // Otherwise, waiting requests would fill the memory.
    socket.pause()
    waitingCount++
    void turn.then(() => {
      if (!--waitingCount) socket.resume()
      handleMessage(String(text))
    })
  })
  socket.on('close', () => {
    if (phone) chat.phones.remove(phone)
  })
}
