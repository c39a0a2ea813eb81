import type { Server } from 'node:http'
import { Hono } from 'hono'
import { z } from 'zod'
import { pushAlias, type NoticeExtras } from '../../src/api/records/push'
import { TYPES } from '../../src/chat/client/types'
import { body, membersOnly, ok, readJson, Refused } from '../http/responses'
import { groupThread, threadOf } from '../chat/threads'
import { acceptWebSockets } from '../http/connections'
import { sendItem } from '../push'
import type { RouteEnv, Services } from '../services'

const path = '/api/jPush/connection'
const maxBufferedBytes = 1024 * 1024

/**
 * Returns the users who get a notice of the message: the receiver, unless the sender is blocked, or the members who
 * have notices turned on. Recalled and read messages need none.
 */
function recipientsOf({ chat }: Services, { conversationType, from, to, message: ID }: NoticeExtras) {
  const { threads, friends } = chat
  const isGroup = conversationType === TYPES.GROUP
  const thread = isGroup ? groupThread(to) : threadOf(from, TYPES.C2C + to)
  // Older versions of the app don't send the message's id.
  const message = ID ? threads.byId(ID) : threads.latestMessageOf(from, thread)
  if (message?.thread !== thread || message.sender !== from || message.revoked) return []
  return threads
    .members(thread)
    .filter(({ remind, read_seq }) => remind === TYPES.REMIND && read_seq < message.seq)
    .map(({ user }) => user)
    .filter(user => user !== from && (isGroup || !friends.isBlocked(user, from)))
}

/** Adds the names of the sender and the group, since those from the sender's phone may be forged. */
function withNames({ chat }: Services, { conversationType, to }: NoticeExtras, sender: string, text: string) {
  if (conversationType !== TYPES.GROUP) return { title: sender, text }
  const name = `${sender}：`
  const group = chat.threads.group(groupThread(to))?.name ?? ''
  return { title: `${group}群聊`, text: text.startsWith(name) ? text : name + text }
}

const conversation = z.object({ conversationType: z.string(), to: z.string(), from: z.string() })
const noticeForm = z.object({
  alias: z.array(z.string()).max(100),
  extras: z.string().transform(readJson).pipe(conversation),
  notificationTitle: z.string(),
  messageID: z.string().optional(),
})

export function routes(services: Services) {
  return new Hono<RouteEnv>().post('/jPush/sendToAliasList', membersOnly, async c => {
    const { alias, extras, notificationTitle, messageID: message } = await body(c, noticeForm)
    const { userCode, nickName } = c.get('user')
    if (extras.from !== userCode) throw new Refused('只能通知自己发送的消息')
    const messageExtras = { ...extras, message }
    const notice = { ...withNames(services, extras, nickName, notificationTitle), ...messageExtras }
    for (const recipient of recipientsOf(services, messageExtras))
      if (alias.includes(pushAlias(recipient))) services.push.send(recipient, notice)
    return ok(c)
  })
}

const phoneRequest = z.object({
  id: z.number(),
  name: z.string(),
  data: z.object({ token: z.string().optional(), messageID: z.string().optional() }).optional(),
})

/** Connections that bring notices to phones. A phone first sends the token of its session. */
export function attach(services: Services, server: Server) {
  const { push } = services
  acceptWebSockets(server, { path, maxFrameSize: 4096 }, (phone, onLogin) => {
    let token = ''
    phone.on('message', text => {
      // Otherwise, responses that the phone doesn't read would fill the memory.
      if (phone.bufferedAmount > maxBufferedBytes) return phone.terminate()
      const request = phoneRequest.safeParse(readJson(String(text))).data
      // Phones log in once. Each login takes memory until the phone disconnects.
      if (!request || (token && request.name === 'login')) return phone.close()
      const { id, name, data } = request
      if (name === 'login') token = data?.token ?? ''
      // Checked each time, since the session may expire in the meantime.
      const user = services.people.user(services.sessions.userIdOf(token) ?? '')
      sendItem(phone, { id, code: user ? 0 : 1 })
      if (!user) return phone.close()
      const alias = pushAlias(user.userCode)
      if (name === 'login') {
        onLogin()
        const session = services.sessions.idOf(token)
        phone.on(
          'close',
          services.sessions.onEnd(session, () => phone.close()),
        )
        push.addPhone(alias, phone)
      }
      if (name === 'received') push.confirm(alias, data?.messageID ?? '')
    })
  })
}
