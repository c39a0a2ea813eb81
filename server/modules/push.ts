import { randomUUID } from 'node:crypto'
import type { Server } from 'node:http'
import { Hono } from 'hono'
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { pushAlias, type NoticeExtras, type PushNotice } from '../../src/api/records/push'
import type { WireAnswer } from '../../src/chat/client/protocol'
import { TYPES } from '../../src/chat/client/types'
import { body, ok, readJson, Refused } from '../answers'
import { groupThread } from '../chat/threads'
import { takeConnections } from '../connections'
import type { CompanyEnv, Services } from '../services'

const address = '/api/jPush/connection'
/** A phone that lost its line gets what it missed for this long. */
const keptFor = 10 * 60_000

/** The words of the chat's connections. */
const tell = (phone: WebSocket, item: PushNotice | WireAnswer) =>
  phone.send(JSON.stringify({ items: [item] }))

/** The phones that can be reached, by the alias of whoever is signed in there. */
class PushService {
  private readonly phones = new Map<string, Set<WebSocket>>()
  /** What no phone has confirmed, by alias: of each conversation the newest notice. */
  private readonly kept = new Map<string, Map<string, { notice: PushNotice; until: number }>>()

  constructor(private readonly now: () => number) {}

  send(alias: string, notice: PushNotice) {
    const kept = this.kept.get(alias) ?? new Map()
    this.kept.set(alias, kept.set(notice.extras, { notice, until: this.now() + keptFor }))
    this.phones.get(alias)?.forEach(phone => tell(phone, notice))
  }

  confirm(alias: string, messageID: string) {
    const kept = this.kept.get(alias)
    kept?.forEach(({ notice }, key) => notice.messageID === messageID && kept.delete(key))
  }

  join(alias: string, phone: WebSocket) {
    const phones = this.phones.get(alias) ?? new Set()
    this.phones.set(alias, phones.add(phone))
    phone.on('close', () => phones.delete(phone))
    const kept = this.kept.get(alias)
    kept?.forEach(({ notice, until }, key) => (until > this.now() ? tell(phone, notice) : kept.delete(key)))
  }
}

const services = new WeakMap<Services, PushService>()
function pushOf(company: Services) {
  const push = services.get(company) ?? new PushService(company.now)
  services.set(company, push)
  return push
}

/** Whose phones may announce the message: the receiver's, unless the sender is blocked, or those of the members who want to hear of it. */
function hearers({ chat }: Services, { conversationType, from, to }: NoticeExtras) {
  if (conversationType !== TYPES.GROUP) return chat.friends.isBlocked(to, from) ? [] : [to]
  const members = chat.threads.members(groupThread(to))
  if (!members.some(({ user }) => user === from)) return []
  return members.filter(({ remind }) => remind === TYPES.REMIND).map(({ user }) => user)
}

const conversation = z.object({ conversationType: z.string(), to: z.string(), from: z.string() })
const noticeForm = z.object({
  alias: z.array(z.string()).max(100),
  extras: z.string().transform(readJson).pipe(conversation),
  msgTitle: z.string(),
  notificationTitle: z.string(),
})
/** Phones show no more of a text. */
const longestText = 200

export function routes(company: Services) {
  return new Hono<CompanyEnv>().post('/jPush/sendToAliasList', async c => {
    const { alias, extras, msgTitle, notificationTitle } = await body(c, noticeForm)
    if (extras.from !== c.get('user').userCode) throw new Refused('只能通知自己发送的消息')
    const notice: PushNotice = {
      event: 'notice',
      messageID: randomUUID(),
      title: msgTitle.slice(0, longestText),
      text: notificationTitle.slice(0, longestText),
      extras: JSON.stringify(extras),
    }
    for (const hearer of hearers(company, extras).map(pushAlias))
      if (alias.includes(hearer)) pushOf(company).send(hearer, notice)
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
  const push = pushOf(company)
  takeConnections(server, { address, largestFrame: 4096 }, (phone, letIn) => {
    let token = ''
    phone.on('message', text => {
      const said = word.safeParse(readJson(String(text))).data
      if (!said) return phone.close()
      const { id, name, data } = said
      if (name === 'login') token = data?.token ?? ''
      // Asked each time: a session can end while its phone is connected.
      const user = company.people.user(company.sessions.userOf(token) ?? '')
      tell(phone, { id, code: user ? 0 : 1 })
      if (!user) return phone.close()
      const alias = pushAlias(user.userCode)
      if (name === 'login') {
        letIn()
        push.join(alias, phone)
      }
      if (name === 'received') push.confirm(alias, data?.messageID ?? '')
    })
  })
}
