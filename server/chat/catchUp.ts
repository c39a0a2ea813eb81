import type { Missed } from '../../src/chat/client/protocol'
import type { Chat } from './chat'
import type { MessageRow, ViewRow } from './database'
import type { Phone } from './phones'
import { bothSides, fitting, messageColumns, notDeletedBy, readReports } from './threads'

const messagesAtOnce = 300
const conversationsAtOnce = 100

/** Begins with the user's conversations: their versions say which hold something new, and only those are read. */
const missedBy = `from chat_view v
  cross join chat_thread t on t.id = v.thread cross join chat_message m on m.thread = v.thread ${bothSides}
  where v.user = ? and v.member = 1 and m.seq > v.from_seq and ${notDeletedBy('v.user')}`
const messages = `select ${messageColumns} ${missedBy}`

/** What a phone has missed since a version. With the last page it is live, and hears of the rest as it happens. */
export function catchUp(chat: Chat, phone: Phone, since: number, listSince: number): Missed {
  const { db, threads, friends, signals } = chat
  const { user } = phone
  const reset = since > db.version
  // A new phone gets the conversations alone. It asks for messages when a chat is opened.
  if (reset || !since) {
    goLive(chat, phone, 0)
    return {
      version: db.version,
      more: false,
      reset,
      messages: [],
      changed: [],
      read: [],
      deleted: [],
      removed: [],
      applications: friends.applications(user),
      signals: signals.of(phone),
    }
  }

  const news = 'and t.last_created > ? and m.created > ? order by m.created limit ?'
  const found = db.all<{ id: string; size: number }>(
    `select m.id, octet_length(m.payload) as size ${missedBy} ${news}`,
    ...[user, since, since, messagesAtOnce],
  )
  const number = fitting(found)
  const added = threads.named(found.slice(0, number).map(({ id }) => id))
  const more = number === messagesAtOnce || number < found.length
  const version = more ? added.at(-1)!.created : db.version
  const changed = db.all<MessageRow>(
    `${messages} and t.changed > ? and m.changed > ? and m.changed <= ? and m.created <= ?
      order by m.changed`,
    user,
    since,
    since,
    version,
    since,
  )
  const read = db.all<MessageRow>(
    `${messages} and t.changed > ? and m.peer_read > ? and m.peer_read <= ? and m.sender = ?
      order by m.seq desc limit ?`,
    user,
    since,
    since,
    version,
    user,
    readReports,
  )
  const missed = {
    version,
    more,
    reset,
    messages: added.map(row => threads.wire(row, user)),
    changed: changed.map(row => threads.wire(row, user)),
    read: read.map(row => threads.wire(row, user)),
  }
  if (more) return { ...missed, deleted: [], removed: [] }

  goLive(chat, phone, listSince)
  // A deletion changes the user's side of the conversation.
  const deleted = db.all<{ id: string }>(
    `select m.id from chat_view v join chat_deleted d on d.user = v.user and d.thread = v.thread
      join chat_message m on m.thread = d.thread and m.seq = d.seq where v.user = ? and v.changed > ?`,
    user,
    listSince,
  )
  const removed = db.all<ViewRow>(
    'select * from chat_view where user = ? and shown = 0 and changed > ?',
    user,
    listSince,
  )
  return {
    ...missed,
    deleted: deleted.map(({ id }) => id),
    removed: removed.map(view => view.conversation),
    applications: friends.applications(user),
    signals: signals.of(phone),
  }
}

/** Sends the conversations that have changed since, and from now on everything as it happens. */
function goLive({ db, phones, threads }: Chat, phone: Phone, since: number) {
  phone.live = true
  const views = db.all<ViewRow>(
    `select v.* from chat_view v join chat_thread t on t.id = v.thread
      where v.user = ? and v.shown = 1 and (v.changed > ? or t.changed > ?)`,
    phone.user,
    since,
    since,
  )
  for (let start = 0; start < views.length; start += conversationsAtOnce) {
    const list = views.slice(start, start + conversationsAtOnce).map(view => threads.conversationOf(view))
    phones.tellAlone(phone, { event: 'conversations', list })
  }
}
