import type { MissedEvents } from '../../src/chat/client/protocol'
import type { Chat } from './chat'
import type { ViewRow } from './database'
import type { Phone } from './phones'
import { countFitting, notDeletedBy, maxReadReceipts } from './threads'

const maxMessages = 300
/** Small, since phones reconnect if no complete frame arrives for 5 s. */
const conversationsPerFrame = 20

/**
 * The order of the joins avoids reading messages of unchanged conversations. The plus sign turns off the index by
 * `seq`, so that missed messages are found by `created` or `changed`.
 */
const missedMessages = `from chat_view v
  cross join chat_thread t on t.id = v.thread cross join chat_message m on m.thread = v.thread
  where v.user = ? and v.member = 1 and +m.seq > v.from_seq and ${notDeletedBy('v.user')}`
const selectSizes = `select m.id, octet_length(m.payload) as size`

interface FoundMessage {
  id: string
  size: number
  /** `db.version` after the message was added or changed. */
  step: number
}

/**
 * Returns what has changed since `db.version` was `since`, in pages of about `room` bytes. After the last page, the
 * phone gets events as they happen.
 */
export function catchUp(
  chat: Chat,
  phone: Phone,
  { since, listSince, room }: { since: number; listSince: number; room?: number },
): MissedEvents {
  const { db, threads, friends, signals } = chat
  const { user } = phone
  const nothing = { messages: [], changed: [], read: [], deleted: [], removed: [] }
  // The phone's data is from another database. The phone deletes it and starts again.
  if (since > db.version) return { ...nothing, version: 0, more: true, reset: true }
  // New phones load messages when a chat is opened.
  if (!since) {
    goLive(chat, phone, 0)
    return {
      ...nothing,
      version: db.version,
      more: false,
      reset: false,
      applications: friends.applications(user),
      signals: signals.forPhone(phone),
    }
  }

  const added = db.all<FoundMessage>(
    `${selectSizes}, m.created as step ${missedMessages} and t.last_created > ? and m.created > ? order by step limit ?`,
    ...[user, since, since, maxMessages],
  )
  const changed = db.all<FoundMessage>(
    `${selectSizes}, m.changed as step ${missedMessages} and t.changed > ? and m.changed > ? and +m.created <= ?
      order by step limit ?`,
    ...[user, since, since, since, maxMessages],
  )
  const found = [...added, ...changed].sort((one, other) => one.step - other.step).slice(0, maxMessages)
  const count = countFitting(found, room)
  const more = count === maxMessages || count < found.length
  const version = more ? found[count - 1].step : db.version
  // The last message of each conversation comes first, since phones then mark the earlier ones as read too.
  const read = db.all<FoundMessage>(
    `${selectSizes} ${missedMessages} and t.changed > ? and m.peer_read > ? and m.peer_read <= ? and m.sender = ?
      order by row_number() over (partition by m.thread order by m.seq desc) limit ?`,
    ...[user, since, since, version, user, maxReadReceipts],
  )
  const toWire = (found: FoundMessage[]) =>
    threads
      .getMessages(found.map(({ id }) => id))
      .map(row => ({ row, message: threads.toWireMessage(row, user) }))
  const page = toWire(found.slice(0, count))
  const missed = {
    version,
    more,
    reset: false,
    messages: page.flatMap(({ row, message }) => (row.created > since ? message : [])),
    changed: page.flatMap(({ row, message }) => (row.created > since ? [] : message)),
    read: toWire(read.slice(0, countFitting(read, room))).map(({ message }) => message),
  }
  if (more) return { ...missed, deleted: [], removed: [] }

  goLive(chat, phone, listSince)
  // Deleting a message also changes the user's view, so `v.changed` finds the deletions.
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
    signals: signals.forPhone(phone),
  }
}

/**
 * Sends the conversations that have changed since `db.version` was `since`. From now on, the phone gets events as
 * they happen.
 */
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
  const batches = []
  while (changed.length) batches.push(changed.splice(0, conversationsPerFrame))
  // Reading thousands of conversations takes a second, so each batch is read when it is sent.
  phones.sendSeparately(
    phone,
    ...batches.map(batch => () => ({
      event: 'conversations' as const,
      list: threads.shownConversations(user, batch),
    })),
  )
}
