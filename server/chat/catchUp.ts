import type { MissedEvents } from '../../src/chat/client/protocol'
import type { Chat } from './chat'
import type { ViewRow } from './database'
import type { Phone } from './phones'
import { fitting, notDeletedBy, readReports } from './threads'

const messagesAtOnce = 300
/** Few, since a slow line is taken for dead when nothing arrives whole for 5 s. */
const conversationsAtOnce = 20

/**
 * Begins with the user's conversations: their versions say which hold something new, and only those are read. With the
 * plus signs an index leads to what is new there, not past all that was ever said.
 */
const missedBy = `from chat_view v
  cross join chat_thread t on t.id = v.thread cross join chat_message m on m.thread = v.thread
  where v.user = ? and v.member = 1 and +m.seq > v.from_seq and ${notDeletedBy('v.user')}`
const sizes = `select m.id, octet_length(m.payload) as size`

interface Found {
  id: string
  size: number
  /** The version that brought or changed it. */
  step: number
}

/**
 * What a phone has missed since a version, up to so many bytes. With the last page it is live, and hears of the rest
 * as it happens.
 */
export function catchUp(
  chat: Chat,
  phone: Phone,
  { since, listSince, room }: { since: number; listSince: number; room?: number },
): MissedEvents {
  const { db, threads, friends, signals } = chat
  const { user } = phone
  const nothing = { messages: [], changed: [], read: [], deleted: [], removed: [] }
  // It forgets all that it has before it asks again, as a new phone.
  if (since > db.version) return { ...nothing, version: 0, more: true, reset: true }
  // A new phone gets the conversations alone. It asks for messages when a chat is opened.
  if (!since) {
    goLive(chat, phone, 0)
    return {
      ...nothing,
      version: db.version,
      more: false,
      reset: false,
      applications: friends.applications(user),
      signals: signals.of(phone),
    }
  }

  const added = db.all<Found>(
    `${sizes}, m.created as step ${missedBy} and t.last_created > ? and m.created > ? order by step limit ?`,
    ...[user, since, since, messagesAtOnce],
  )
  const changed = db.all<Found>(
    `${sizes}, m.changed as step ${missedBy} and t.changed > ? and m.changed > ? and +m.created <= ?
      order by step limit ?`,
    ...[user, since, since, since, messagesAtOnce],
  )
  const found = [...added, ...changed].sort((one, other) => one.step - other.step).slice(0, messagesAtOnce)
  const number = fitting(found, room)
  const more = number === messagesAtOnce || number < found.length
  const version = more ? found[number - 1].step : db.version
  // The last one of each conversation comes first: phones take those before it for read too.
  const read = db.all<Found>(
    `${sizes} ${missedBy} and t.changed > ? and m.peer_read > ? and m.peer_read <= ? and m.sender = ?
      order by row_number() over (partition by m.thread order by m.seq desc) limit ?`,
    ...[user, since, since, version, user, readReports],
  )
  const wire = (found: Found[]) =>
    threads.named(found.map(({ id }) => id)).map(row => ({ row, message: threads.wire(row, user) }))
  const news = wire(found.slice(0, number))
  const missed = {
    version,
    more,
    reset: false,
    messages: news.flatMap(({ row, message }) => (row.created > since ? message : [])),
    changed: news.flatMap(({ row, message }) => (row.created > since ? [] : message)),
    read: wire(read.slice(0, fitting(read, room))).map(({ message }) => message),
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
  const { user } = phone
  phone.isLive = true
  const changed = db
    .all<{ conversation: string }>(
      `select v.conversation from chat_view v join chat_thread t on t.id = v.thread
        where v.user = ? and v.shown = 1 and (v.changed > ? or t.changed > ?)`,
      ...[user, since, since],
    )
    .map(({ conversation }) => conversation)
  const portions = []
  while (changed.length) portions.push(changed.splice(0, conversationsAtOnce))
  // Thousands take a second: each portion is read when it leaves.
  phones.tellAlone(
    phone,
    ...portions.map(some => () => ({ event: 'conversations' as const, list: threads.listed(user, some) })),
  )
}
