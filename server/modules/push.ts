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

/**
 * Whose phones may announce the sender's message: the receiver's, unless the sender is blocked, or those of the
 * members who want to hear of it. What was recalled or read meanwhile is no news.
 */
function hearers({ chat }: Services, { conversationType, from, to, message: ID }: NoticeExtras) {
  const { threads, friends } = chat
  const isGroup = conversationType === TYPES.GROUP
  const thread = isGroup ? groupThread(to) : threadOf(from, TYPES.C2C + to)
  // Older apps do not say which message it is.
  const message = ID ? threads.byId(ID) : threads.latestMessageOf(from, thread)
  if (message?.thread !== thread || message.sender !== from || message.revoked) return []
  return threads
    .members(thread)
    .filter(({ remind, read_seq }) => remind === TYPES.REMIND && read_seq < message.seq)
    .map(({ user }) => user)
    .filter(user => user !== from && (isGroup || !friends.isBlocked(user, from)))
}

/** Puts the names into a notice: what the sender's phone says of them is nothing to rely on. */
function named({ chat }: Services, { conversationType, to }: NoticeExtras, sender: string, text: string) {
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

export function routes(company: Services) {
  return new Hono<RouteEnv>().post('/jPush/sendToAliasList', membersOnly, async c => {
    const { alias, extras, notificationTitle, messageID: message } = await body(c, noticeForm)
    const { userCode, nickName } = c.get('user')
    if (extras.from !== userCode) throw new Refused('只能通知自己发送的消息')
    const about = { ...extras, message }
    const notice = { ...named(company, extras, nickName, notificationTitle), ...about }
    for (const hearer of hearers(company, about))
      if (alias.includes(pushAlias(hearer))) company.push.send(hearer, notice)
    return ok(c)
  })
}

const word = z.object({
  id: z.number(),
  name: z.string(),
  data: z.object({ token: z.string().optional(), messageID: z.string().optional() }).optional(),
})

/** The connection over which a phone gets its notices. It says first who is signed in there. */
export function attach(company: Services, server: Server) {
  const { push } = company
  acceptWebSockets(server, { path, maxFrameSize: 4096 }, (phone, letIn) => {
    let token = ''
    phone.on('message', text => {
      const said = word.safeParse(readJson(String(text))).data
      if (!said) return phone.close()
      const { id, name, data } = said
      if (name === 'login') token = data?.token ?? ''
      // Asked each time: a session can run out while its phone is connected.
      const user = company.people.user(company.sessions.userIdOf(token) ?? '')
      sendItem(phone, { id, code: user ? 0 : 1 })
      if (!user) return phone.close()
      const alias = pushAlias(user.userCode)
      if (name === 'login') {
        letIn()
        const session = company.sessions.idOf(token)
        phone.on(
          'close',
          company.sessions.onEnd(session, () => phone.close()),
        )
        push.addPhone(alias, phone)
      }
      if (name === 'received') push.confirm(alias, data?.messageID ?? '')
    })
  })
}
