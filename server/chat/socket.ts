import type { Server } from 'node:http'
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { maxFrameSize as maxFrameSize, maxRequestLength } from '../../src/chat/client/protocol'
import { CODE } from '../../src/chat/client/types'
import type { SocketResponse } from '../../src/platform/reconnectingSocket'
import { readJson } from '../http/responses'
import { acceptWebSockets } from '../http/connections'
import { eventLoopTick, waitForTurn } from '../queues'
import { signInRequired } from '../http/refused'
import type { Chat } from './chat'
import { isReading, operationsOf, type Operations } from './operations'
import type { Phone, Piece } from './phones'
import { ChatRefusal } from './refusals'

const path = '/api/chat'

const requestForm = z.object({ id: z.number(), name: z.string(), data: z.unknown().optional() })
const accountForm = z.object({
  userID: z.string(),
  userSig: z.string(),
  device: z.string().max(128).default(''),
})
type Request = z.output<typeof requestForm>

/** Takes the chat's connections from the company's server. */
export function attachChat(chat: Chat, server: Server) {
  const operations = operationsOf(chat)
  acceptWebSockets(server, { path, maxFrameSize }, (socket, letIn) =>
    serveSocket(chat, operations, socket, letIn),
  )
}

function serveSocket(chat: Chat, operations: Operations, socket: WebSocket, letIn: () => void) {
  let phone: Phone | undefined
  let session = ''
  let isGuest = false
  let toldMany = false
  function send(...frame: Piece[]) {
    const last = frame.length - 1
    frame.forEach((piece, index) => socket.send(piece, { binary: false, fin: index === last }))
  }

  const bufferedBytes = () => socket.bufferedAmount
  const disconnect = () => socket.terminate()

  function logIn({ id, data }: Request) {
    const account = accountForm.safeParse(data).data
    const known =
      account &&
      chat.profiles.isHere(account.userID) &&
      chat.signatures.sessionOf(account.userID, account.userSig)
    const refuse = (code: number, message: string) => {
      send(JSON.stringify({ items: [{ id, code, message }] }))
      socket.close()
    }
    if (!known) return refuse(CODE.SIGNATURE_WRONG, '聊天账号无效，请重新登录')
    if (!chat.sessions.use(known)) return refuse(CODE.SIGNATURE_EXPIRED, '聊天登录已过期')
    letIn()
    session = known
    isGuest = chat.sessions.isGuest(session)
    socket.on(
      'close',
      chat.sessions.onEnd(session, () => socket.close()),
    )
    phone = {
      user: account.userID,
      device: account.device,
      session,
      isLive: false,
      send,
      bufferedBytes,
      disconnect,
    }
    chat.phones.add(phone)
    chat.phones.answer(phone, { id, code: 0, data: { now: chat.now() } })
  }

  function answer({ id, name, data }: Request, phone: Phone): SocketResponse {
    if (!Object.hasOwn(operations, name)) return { id, code: CODE.WRONG_REQUEST, message: '不支持的操作' }
    if (isGuest && !isReading(name)) return { id, code: CODE.NOT_ALLOWED, message: signInRequired }
    try {
      return { id, code: 0, data: operations[name as keyof Operations](data, phone) ?? null }
    } catch (error) {
      if (error instanceof ChatRefusal) return { id, code: error.code, message: error.message }
      console.error('chat', name, error)
      return { id, code: CODE.WRONG_REQUEST, message: '服务器异常，请重试！' }
    }
  }

  function hear(text: string) {
    try {
      take(text)
    } catch (error) {
      console.error('chat', error)
      socket.close()
    }
  }

  function take(text: string) {
    const request = text.length <= maxRequestLength && requestForm.safeParse(readJson(text)).data
    if (!request) return socket.close()
    if (!phone) return request.name === 'login' ? logIn(request) : socket.close()
    // Asked each time: a session can run out while its phone is connected.
    if (!chat.sessions.use(session)) return socket.close()
    chat.phones.answer(phone, answer(request, phone))
    toldMany = chat.phones.tellsMany()
  }

  /** Whoever tells thousands goes on when these have heard it: what waits for them would fill the memory. */
  async function pause() {
    do await eventLoopTick()
    while (toldMany && chat.phones.areBehind())
  }

  socket.on('message', text => {
    const turn = phone && waitForTurn(phone.user, pause)
    if (!turn) return hear(String(text))
    // What a phone says faster than it is heard would fill the memory.
    socket.pause()
    void turn.then(() => {
      socket.resume()
      hear(String(text))
    })
  })
  socket.on('close', () => {
    if (phone) chat.phones.remove(phone)
  })
}
