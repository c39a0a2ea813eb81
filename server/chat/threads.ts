import { maxContentLength, type WireConversation, type WireMessage } from '../../src/chat/client/protocol'
import { recallPermission } from '../../src/chat/client/recall'
import {
  TYPES,
  type ConversationType,
  type CustomMessagePayload,
  type GroupProfile,
  type MessageElement,
  type RemindType,
} from '../../src/chat/client/types'
import { addFileReferences } from '../storage/fileReferences'
import type { ChatDatabase, GroupRow, MessageRow, ThreadRow, ViewRow } from './database'
import { renewEntry } from './historyEntries'
import type { Phone, Phones, Piece } from './phones'
import type { Profiles } from './profiles'
import { notAllowed, notFound } from './refusals'

export type Draft = MessageElement & {
  ID: string
  from: string
  to: string
  conversationType: ConversationType
  random?: number
  priority?: string
  needReadReceipt?: boolean
  cloudCustomData?: string
}

const pageSize = 50
/** Seconds: a recall may have waited for a line. */
const recallGrace = 86_400
/** Phones are told of so many messages that were read at once. Older ones say so when a page loads them. */
export const readReports = 300

/** Of all unread messages that call someone, phones are told of the newest. */
const mostMentions = 20

/** The columns of a `MessageRow`, where the messages are `m` and `bothSides` is joined. */
export const messageColumns = `m.*, coalesce(s.name_card, '') as name_card,
  coalesce(m.seq <= r.read_seq, 0) as is_read`
export const bothSides = `left join chat_view s on s.user = m.sender and s.thread = m.thread
  left join chat_view r on r.user = m.receiver and r.thread = m.thread`
export const notDeletedBy = (user: '?' | 'v.user') => `not exists
  (select 1 from chat_deleted d where d.user = ${user} and d.thread = m.thread and d.seq = m.seq)`
const messages = `select ${messageColumns} from chat_message m ${bothSides}`

/** Bytes of a message that searches read. */
export const longestSearched = 400_000
/** Bytes of a message from which on lists of conversations have its kind alone: a thousand took 1.3 s. */
const longestPreview = 20_000
/** Of a text from which on they have its beginning, as much as phones show there. */
const longestLine = 1000
const previews = messages.replace(
  'm.*',
  `m.thread, m.seq, m.id, m.sender, m.receiver, m.time, m.type, m.extra, m.revoked, m.peer_read, m.created, m.changed,
    case when m.type = '${TYPES.TEXT}' and octet_length(m.payload) > ${longestLine}
        then json_object('text', substr(m.payload ->> 'text', 1, 200))
      when octet_length(m.payload) <= ${longestPreview} then m.payload
      when m.type = '${TYPES.CUSTOM}'
        then json_object('description', m.payload ->> 'description', 'data', '{}', 'extension', '')
      else '{}' end as payload`,
)

type Side = Pick<ViewRow, 'user' | 'thread' | 'conversation'> & Partial<ViewRow>
type LastRow = Pick<MessageRow, 'seq' | 'sender'>

export const groupThread = (groupID: string) => TYPES.GROUP + groupID

/** Bytes of messages that one answer holds. Phones ask for the rest. */
const longestAnswer = 1_000_000

/** Characters from which on a message is encoded once for all its phones: short ones are quicker as part of the frame. */
const longMessage = 2000

/** Bytes that a message takes besides what it says. */
const envelope = 500

/** Members of a group whose views are read at once. */
const toldTogether = 100

/** How many messages of these sizes come in one answer. One always does. */
export function fitting(messages: { size: number }[], room = longestAnswer) {
  let sum = 0
  const end = messages.findIndex(
    ({ size }, index) => (sum += size + envelope) > Math.min(room, longestAnswer) && index > 0,
  )
  return end < 0 ? messages.length : end
}

/** The thread behind a conversation id of this user. */
export function threadOf(user: string, conversationID: string) {
  if (conversationID === TYPES.SYSTEM) return TYPES.SYSTEM + user
  if (conversationID.startsWith(TYPES.GROUP)) return conversationID
  if (conversationID.startsWith(TYPES.C2C)) return [user, conversationID.slice(3)].sort().join('|')
  throw notFound('会话不存在')
}

export const kindOf = (thread: string): ConversationType =>
  [TYPES.GROUP, TYPES.SYSTEM].find(kind => thread.startsWith(kind)) ?? TYPES.C2C

export const groupProfile = (group: GroupRow): GroupProfile => ({
  groupID: group.id,
  name: group.name,
  avatar: group.avatar,
  type: group.type,
  ownerID: group.owner,
  introduction: group.introduction,
  notification: group.notification,
  memberCount: group.members,
  createTime: group.created_at,
})

/** Conversations and their messages: order, unread counts, and who hears of what. */
export class Threads {
  constructor(
    private readonly db: ChatDatabase,
    private readonly profiles: Profiles,
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  // ---- New messages

  /**
   * Stores a message and tells everyone whom it reaches, but for the phone `except`, which knows it already.
   * It is no news to its sender and those whom `knownTo` names. The rights are checked before.
   */
  append(
    draft: Draft,
    { except, at = this.now(), knownTo = [] }: { except?: Phone; at?: number; knownTo?: string[] } = {},
  ): MessageRow {
    const { from, to, conversationType: kind, type, payload, ID } = draft
    const thread = kind === TYPES.SYSTEM ? TYPES.SYSTEM + to : threadOf(from, kind + to)
    const counts = type !== TYPES.GROUP_TIP
    const row = this.db.atomic(() => {
      const version = this.db.step()
      const { last_seq, last_time } = this.openThread(thread, kind, from, to)
      const seq = last_seq + 1
      // A clock set back must not put a message before the one it answers.
      const time = Math.max(Math.floor(at / 1000), last_time)
      const { random = 0, priority = TYPES.PRIORITY_NORMAL, needReadReceipt = false, cloudCustomData } = draft
      const text = JSON.stringify(payload)
      this.noteFiles(ID, text)
      const extra = JSON.stringify({ random, priority, needReadReceipt, cloudCustomData })
      this.db.insert('chat_message', {
        thread,
        seq,
        id: ID,
        sender: from,
        receiver: to,
        time,
        type,
        payload: text,
        extra,
        created: version,
        changed: version,
      })
      this.db.update(
        'chat_thread',
        { last_seq: seq, last_time: time, last_created: version, changed: version },
        { id: thread },
      )
      this.db.run(
        `update chat_view set shown = 1,
            unread = unread + (?1 and user not in (select value from json_each(?2)) and remind <> 'block')
          where thread = ?3 and member = 1 and (?1 or shown = 0)`,
        Number(counts),
        JSON.stringify([from, ...knownTo]),
        thread,
      )
      if (type === TYPES.TEXT && kind === TYPES.GROUP && draft.payload.atUserList?.length)
        this.mention(thread, seq, from, draft.payload.atUserList)
      return this.byId(ID)!
    })
    this.announce(row, except)
    return row
  }

  /** Lists of conversations go by what came last. After messages of earlier days were added they go by time again. */
  sortByTime() {
    const threads = this.db.all<{ id: string }>('select id from chat_thread order by last_time, last_created')
    for (const { id } of threads) this.db.update('chat_thread', { last_created: this.db.step() }, { id })
  }

  private openThread(thread: string, kind: ConversationType, from: string, to: string) {
    const known = this.db.get<ThreadRow>('select * from chat_thread where id = ?', thread)
    if (known) return known
    const changed = this.db.version
    this.db.insert('chat_thread', { id: thread, kind, changed })
    const add = (user: string, conversation: string) =>
      this.db.insert('chat_view', { user, thread, conversation, changed }, 'ignore')
    if (kind === TYPES.SYSTEM) add(to, TYPES.SYSTEM)
    if (kind === TYPES.C2C) {
      add(from, TYPES.C2C + to)
      add(to, TYPES.C2C + from)
    }
    return { last_seq: 0, last_time: 0 }
  }

  /** Only the group's owner can call everyone. */
  private mention(thread: string, seq: number, from: string, users: string[]) {
    const all = users.includes(TYPES.EVERYONE) && this.group(thread)?.owner === from
    const called = new Set(users)
    const mentions = this.memberIDs(thread)
      .filter(user => user !== from && (all || called.has(user)))
      .map(user => [user, all && called.has(user) ? TYPES.AT_ALL_AND_ME : all ? TYPES.AT_ALL : TYPES.AT_ME])
    this.db.run(
      `insert into chat_mention (user, thread, seq, kind)
        select value ->> 0, ?, ?, value ->> 1 from json_each(?)`,
      ...[thread, seq, JSON.stringify(mentions)],
    )
  }

  private announce(row: MessageRow, except?: Phone) {
    const message = this.textOf(row)
    const sideOf = this.sidesOf(row.thread)
    const users = this.memberIDs(row.thread).filter(this.phones.isConnected)
    while (users.length) {
      const some = users.splice(0, toldTogether)
      let views: ViewRow[] | undefined
      for (const user of some) {
        const conversation = () => {
          // When the first of them is told: one by one, thousands took half as long again.
          views ??= this.viewsOf(some, row.thread)
          return [`,"conversation":${sideOf(views.find(view => view.user === user)!)}}`]
        }
        this.phones.tell(user, ['{"event":"message","message":', message, conversation], except)
      }
    }
  }

  // ---- Changing what was sent

  /** They take away what else came of a message, together with it. */
  readonly onRecall = new Set<(message: MessageRow) => void>()

  recall(user: string, ID: string) {
    const row = this.visibleMessage(user, ID)
    const { sender: from, time } = row
    const ownerID = this.group(row.thread)?.owner
    const right = recallPermission({ from, time }, { user, ownerID, now: this.now(), grace: recallGrace })
    if (right === 'stranger') throw notAllowed('只能撤回自己的消息')
    if (right === 'late' && !row.revoked) throw notAllowed('超过24小时的消息无法撤回')
    if (!row.revoked)
      this.db.atomic(() => {
        const recalledBy = from === user ? undefined : user
        this.change(row, { revoked: 1, extra: JSON.stringify({ ...JSON.parse(row.extra), recalledBy }) })
        this.uncount(row)
        this.db.remove('chat_mention', { thread: row.thread, seq: row.seq })
        for (const follow of this.onRecall) follow(row)
      })
    return this.announceChange(ID, user)
  }

  /** It counts where it is among the newest that are unread: a list that was cleared counts only what came since. */
  private uncount({ thread, seq, sender }: MessageRow) {
    const later = this.db.all<{ sender: string; number: number }>(
      `select sender, count(*) as number from chat_message
        where thread = ? and seq > ? and type <> ? and revoked = 0 group by sender`,
      ...[thread, seq, TYPES.GROUP_TIP],
    )
    const all = later.reduce((sum, { number }) => sum + number, 0)
    const own = new Map(later.map(({ sender, number }) => [sender, number]))
    const counting = this.members(thread)
      .filter(({ user, read_seq }) => user !== sender && read_seq < seq)
      .filter(({ user, unread }) => unread > all - (own.get(user) ?? 0))
    this.db.run(
      `update chat_view set unread = unread - 1
        where thread = ? and user in (select value from json_each(?))`,
      ...[thread, JSON.stringify(counting.map(({ user }) => user))],
    )
  }

  modify(user: string, ID: string, payload: object) {
    const row = this.standingMessage(user, ID)
    if (row.sender !== user) throw notAllowed('只能修改自己的消息')
    this.db.atomic(() => this.change(row, { payload: JSON.stringify(payload) }))
    return this.announceChange(ID, user)
  }

  /**
   * Changes single fields in the data of a card, so that nobody undoes what another one changes at the same
   * time. The receiver may write the answer that the card asks for.
   */
  changeData(user: string, ID: string, fields: Record<string, unknown>) {
    const row = this.standingMessage(user, ID)
    const payload = JSON.parse(row.payload) as Partial<CustomMessagePayload>
    const answer = row.receiver === user ? (answers[payload.description ?? ''] ?? []) : []
    if (row.sender !== user && !Object.keys(fields).every(name => answer.includes(name)))
      throw notAllowed('只能修改自己的消息')
    const data = row.type === TYPES.CUSTOM ? this.db.withFields(payload.data ?? '', fields) : undefined
    if (data === undefined) throw notAllowed('该消息无法修改')
    this.db.atomic(() => this.change(row, { payload: JSON.stringify({ ...payload, data }) }))
    return this.announceChange(ID, user)
  }

  private standingMessage(user: string, ID: string) {
    const row = this.visibleMessage(user, ID)
    if (row.revoked) throw notAllowed('消息已撤回')
    return row
  }

  private change(row: MessageRow, fields: { revoked: 1; extra: string } | { payload: string }) {
    const { thread, seq, id } = row
    if ('payload' in fields && fields.payload.length > Math.max(maxContentLength, row.payload.length))
      throw notAllowed('内容过长，请删减后重试')
    const changed = this.db.step()
    if ('payload' in fields) this.noteFiles(id, fields.payload)
    this.db.update('chat_message', { ...fields, changed }, { thread, seq })
    renewEntry(this.db, { ...row, ...fields })
    this.db.update('chat_thread', { changed }, { id: thread })
  }

  /** Whoever sees the message may open the files in it. */
  private noteFiles(ID: string, payload: string) {
    addFileReferences((sql, ...values) => this.db.run(sql, ...values), ID, payload)
  }

  private announceChange(ID: string, caller: string) {
    const row = this.byId(ID)!
    const sideOf = this.sidesOf(row.thread)
    const texts = new Map<string, Piece>()
    /** It is the same for all but its sender. */
    const shared = ({ seq, sender }: LastRow, user: string, condition = messages) => {
      const key = [seq, sender === user, condition === messages].join()
      const known = texts.get(key)
      if (known) return known
      const [message] = this.db.all<MessageRow>(
        `${condition} where m.thread = ? and m.seq = ?`,
        row.thread,
        seq,
      )
      const text = this.textOf(message, user)
      texts.set(key, text)
      return text
    }
    let last: LastRow | undefined
    for (const user of this.memberIDs(row.thread)) {
      if (!this.phones.isConnected(user)) continue
      this.phones.tell(user, ['{"event":"changed","messages":[', () => [shared(row, user)], ']}'])
      const conversation = () => {
        const view = this.view(user, row.thread)!
        if (!view.shown) return []
        const seq = this.lastOf(view) ?? 0
        // Nearly all see the same one.
        if (last?.seq !== seq)
          last = this.db.get<LastRow>(
            'select seq, sender from chat_message where thread = ? and seq = ?',
            ...[row.thread, seq],
          )
        const side = sideOf(view)
        return last ? [`${side.slice(0, -1)},"lastMessage":`, shared(last, user, previews), '}'] : [side]
      }
      this.phones.tell(user, ['{"event":"conversations","list":[', conversation, ']}'])
    }
    return { message: this.wire(row, caller) }
  }

  private textOf(row: MessageRow, viewer = ''): Piece {
    const text = JSON.stringify(this.wire(row, viewer))
    return text.length > longMessage ? Buffer.from(text) : text
  }

  deleteForOneself(user: string, IDs: string[]) {
    const rows = this.db.all<Pick<MessageRow, 'thread' | 'seq'>>(
      'select thread, seq from chat_message where id in (select value from json_each(?))',
      JSON.stringify(IDs),
    )
    if (rows.length < new Set(IDs).size || !rows.every(row => this.isVisible(user, row)))
      throw notFound('消息不存在')
    this.db.atomic(() => {
      for (const { thread, seq } of rows) {
        this.db.insert('chat_deleted', { user, thread, seq }, 'ignore')
        this.changeView(user, thread)
      }
    })
    this.phones.tell(user, { event: 'deleted', IDs })
    for (const thread of new Set(rows.map(row => row.thread)))
      this.tellConversation(user, this.view(user, thread)!.conversation)
  }

  // ---- One's own side of a conversation

  /** They hear of each conversation in which someone has read everything. */
  readonly onRead = new Set<(user: string, conversationID: string) => void>()

  /** `upTo` is the conversation's `order` as the reader saw it: what came later is still unread. */
  markRead(user: string, conversationID: string, upTo = this.db.version) {
    const thread = threadOf(user, conversationID)
    const view = this.view(user, thread)
    const last =
      this.db.get<{ seq: number }>(
        'select seq from chat_message where thread = ? and created <= ? order by created desc limit 1',
        thread,
        upTo,
      )?.seq ?? 0
    if (!view?.member || last < view.read_seq || (last === view.read_seq && !view.unread)) return
    const { unread, read } = this.db.atomic(() => {
      const { unread } = this.db.get<{ unread: number }>(
        `select count(*) as unread from chat_message m
          where m.thread = ? and m.seq > ? and m.sender <> ? and m.type <> ? and m.revoked = 0`,
        thread,
        last,
        user,
        TYPES.GROUP_TIP,
      )!
      this.changeView(user, thread, { unread: Math.min(view.unread, unread), read_seq: last })
      this.db.run('delete from chat_mention where user = ? and thread = ? and seq <= ?', user, thread, last)
      const isTold = conversationID.startsWith(TYPES.C2C)
      return { unread, read: isTold ? this.readBy(user, thread, view.read_seq, last) : [] }
    })
    if (!unread) for (const follow of this.onRead) follow(user, conversationID)
    this.tellConversation(user, conversationID)
    if (!read.length) return
    const peer = conversationID.slice(TYPES.C2C.length)
    this.phones.tell(peer, { event: 'read', messages: read.map(row => this.wire(row, peer)) })
  }

  /**
   * Gives what the other side wrote after one place and up to another, the newest `readReports` of it and as much as
   * one answer holds, and notes that it was read now. Phones that are away learn it from this note.
   */
  private readBy(user: string, thread: string, after: number, upTo: number) {
    const changed = this.db.version
    const read = this.some(
      'where m.thread = ? and m.seq > ? and m.seq <= ? and m.sender <> ? order by m.seq desc limit ?',
      ...[thread, after, upTo, user, readReports],
    )
    this.db.run(
      'update chat_message set peer_read = ? where thread = ? and seq in (select value from json_each(?))',
      ...[changed, thread, JSON.stringify(read.map(({ seq }) => seq))],
    )
    this.db.update('chat_thread', { changed }, { id: thread })
    return read
  }

  /** The first of what a condition finds, as many as one answer holds. */
  some(condition: string, ...values: (string | number)[]) {
    const found = this.db.all<{ id: string; size: number }>(
      `select m.id, octet_length(m.payload) as size from chat_message m ${condition}`,
      ...values,
    )
    return this.named(found.slice(0, fitting(found)).map(({ id }) => id))
  }

  pin(user: string, conversationID: string, pinned: boolean) {
    const thread = threadOf(user, conversationID)
    if (!this.view(user, thread)?.shown) throw notFound('会话不存在')
    this.db.atomic(() => this.changeView(user, thread, { pinned: Number(pinned) }))
    this.tellConversation(user, conversationID)
  }

  /** Off the list until the next message; the messages stay. */
  hide(user: string, conversationID: string) {
    const thread = threadOf(user, conversationID)
    this.db.atomic(() => {
      this.changeView(user, thread, { shown: 0, pinned: 0, unread: 0 })
      this.db.remove('chat_mention', { user, thread })
    })
    this.phones.tell(user, { event: 'conversationRemoved', conversationID })
  }

  /** Without fields it only notes that phones have to fetch the conversation again. */
  changeView(user: string, thread: string, fields: Record<string, string | number> = {}) {
    this.db.update('chat_view', { ...fields, changed: this.db.step() }, { user, thread })
  }

  /** Who talks with someone sees their new name. */
  renameFor(user: string) {
    const conversationID = TYPES.C2C + user
    const peers = this.db.all<ViewRow>(
      `select peer.* from chat_view as own join chat_view as peer on peer.thread = own.thread
        where own.user = ? and peer.conversation = ?`,
      user,
      conversationID,
    )
    for (const peer of peers) {
      this.changeView(peer.user, peer.thread)
      this.tellConversation(peer.user, conversationID)
    }
  }

  /** The conversation as it stands now, on every phone of the user. */
  tellConversation(user: string, conversationID: string) {
    if (!this.phones.isConnected(user)) return
    const list = this.listed(user, [conversationID])
    if (list.length) this.phones.tell(user, { event: 'conversations', list })
  }

  // ---- Reading

  conversation(user: string, conversationID: string, withLast = true): WireConversation {
    const thread = threadOf(user, conversationID)
    const view = this.readableView(user, thread)
    if (view && withLast) return this.conversationOf(view)
    return this.side(view ?? { user, thread, conversation: conversationID }, this.common(thread))
  }

  /** Those that stand in the user's list. */
  listed(user: string, conversationIDs: string[]) {
    const views = conversationIDs.flatMap(id => this.view(user, threadOf(user, id)) ?? [])
    return views.filter(({ shown }) => shown).map(view => this.conversationOf(view))
  }

  /** The fields of a conversation that are the same for all its members. */
  private common(thread: string) {
    const group = this.group(thread)
    const row = this.db.get<ThreadRow>('select last_created from chat_thread where id = ?', thread)
    return {
      type: kindOf(thread),
      groupProfile: group && groupProfile(group),
      order: row?.last_created ?? 0,
    }
  }

  /** Tells what `side` does as JSON, of thousands of members in a moment. */
  private sidesOf(thread: string) {
    const common = this.common(thread)
    const beginning = JSON.stringify(common).slice(0, -1)
    const called = new Set(
      this.db
        .all<{ user: string }>('select distinct user from chat_mention where thread = ?', thread)
        .map(({ user }) => user),
    )
    return (view: ViewRow) =>
      `${beginning},${JSON.stringify(this.ownSide(view, common, called.has(view.user))).slice(1)}`
  }

  /** The conversation as one member sees it, without its newest message. */
  private side = (view: Side, common: ReturnType<Threads['common']>): WireConversation => ({
    ...common,
    ...this.ownSide(view, common),
  })

  private ownSide(
    { user, thread, conversation, unread = 0, pinned = 0, remind }: Side,
    common: ReturnType<Threads['common']>,
    isCalled = true,
  ) {
    const peer = common.type === TYPES.C2C ? conversation.slice(TYPES.C2C.length) : ''
    const friend =
      peer &&
      this.db.get<{ remark: string }>(
        'select remark from chat_friend where user = ? and friend = ?',
        user,
        peer,
      )
    const mentions =
      unread && isCalled
        ? this.db.all<{ seq: number; kind: number }>(
            'select seq, kind from chat_mention where user = ? and thread = ? order by seq desc limit ?',
            ...[user, thread, mostMentions],
          )
        : []
    return {
      conversationID: conversation,
      remark: friend ? friend.remark : '',
      userProfile: peer ? this.profiles.of(peer) : undefined,
      unreadCount: unread,
      isPinned: !!pinned,
      messageRemindType: common.groupProfile && (remind as RemindType),
      groupAtInfoList: mentions
        .reverse()
        .map(({ seq, kind }) => ({ atTypeArray: [kind], messageSequence: seq })),
    }
  }

  /** A conversation with its newest message, as the user sees both. */
  conversationOf(view: ViewRow, common = this.common(view.thread)): WireConversation {
    const { user, thread } = view
    const seq = this.lastOf(view) ?? 0
    const last = this.db.get<MessageRow>(`${previews} where m.thread = ? and m.seq = ?`, thread, seq)
    return { ...this.side(view, common), lastMessage: last && this.wire(last, user) }
  }

  /**
   * The place of the newest message that the user sees there. The index has all that this takes: to find a message
   * itself, the database reads the long ones around it.
   */
  private lastOf = ({ user, thread, from_seq }: ViewRow) =>
    this.db.get<{ seq: number }>(
      `select m.seq from chat_message m indexed by chat_message_created
        where m.thread = ? and +m.seq > ? and ${notDeletedBy('?')} order by m.created desc limit 1`,
      ...[thread, from_seq, user],
    )?.seq

  /** Messages in the order in which they were written. */
  named = (ids: string[]) =>
    this.db.all<MessageRow>(
      `${messages} where m.id in (select value from json_each(?)) order by m.created`,
      JSON.stringify(ids),
    )

  /** A page of history, oldest first, before the message of the given id. */
  history(user: string, conversationID: string, beforeID: string, count = pageSize) {
    const thread = threadOf(user, conversationID)
    const view = this.readableView(user, thread)
    const end = beforeID ? this.visibleMessage(user, beforeID) : undefined
    if (end && end.thread !== thread) throw notFound('消息不存在')
    const limit = Math.min(Math.max(count, 1), pageSize)
    const before = `where m.thread = ? and m.seq > ? and m.seq < ? and ${notDeletedBy('?')}
      order by m.seq desc limit ?`
    const place = [thread, view?.from_seq ?? 0, end?.seq ?? Number.MAX_SAFE_INTEGER, user]
    const sizes = this.db.all<{ size: number }>(
      `select octet_length(m.payload) as size from chat_message m ${before}`,
      ...[...place, limit + 1],
    )
    const number = Math.min(fitting(sizes), limit)
    const reachedStart = sizes.length <= number
    const page = this.db.all<MessageRow>(`${messages} ${before}`, ...[...place, number]).reverse()
    return {
      messageList: page.map(row => this.wire(row, user)),
      nextReqMessageID: reachedStart ? '' : page[0].id,
      reachedStart,
    }
  }

  // ---- Look-ups

  view = (user: string, thread: string) =>
    this.db.get<ViewRow>('select * from chat_view where user = ? and thread = ?', user, thread)

  private viewsOf = (users: string[], thread: string) =>
    this.db.all<ViewRow>(
      'select * from chat_view where user in (select value from json_each(?)) and thread = ?',
      ...[JSON.stringify(users), thread],
    )

  members = (thread: string) =>
    this.db.all<ViewRow>('select * from chat_view where thread = ? and member = 1 order by joined', thread)

  /** Of thousands their chat accounts alone come in a fifth of the time. */
  memberIDs = (thread: string) =>
    JSON.parse(
      this.db.get<{ users: string }>(
        'select json_group_array(user) as users from chat_view where thread = ? and member = 1',
        thread,
      )!.users,
    ) as string[]

  requireMember(user: string, thread: string) {
    const view = this.view(user, thread)
    if (!view?.member) throw notAllowed('你不在该群聊中')
    return view
  }

  /** A conversation between two may have no view yet: nobody has written. */
  readableView = (user: string, thread: string) =>
    thread.startsWith(TYPES.GROUP) ? this.requireMember(user, thread) : this.view(user, thread)

  group = (thread: string) =>
    thread.startsWith(TYPES.GROUP)
      ? this.db.get<GroupRow>('select * from chat_group where id = ?', thread.slice(TYPES.GROUP.length))
      : undefined

  /** What someone wrote last in a thread. */
  latestMessageOf = (sender: string, thread: string) =>
    this.db.get<MessageRow>(
      'select * from chat_message where thread = ? and sender = ? order by seq desc limit 1',
      thread,
      sender,
    )

  byId = (ID: string) => this.db.get<MessageRow>(`${messages} where m.id = ?`, ID)

  isVisible(user: string, { thread, seq }: Pick<MessageRow, 'thread' | 'seq'>) {
    const view = this.view(user, thread)
    return !!view?.member && seq > view.from_seq
  }

  /** A message that the user may see. */
  visibleMessage(user: string, ID: string) {
    const row = this.byId(ID)
    if (!row || !this.isVisible(user, row)) throw notFound('消息不存在')
    return row
  }

  /** Only its sender still gets the content of a recalled message, to write it anew. */
  wire(row: MessageRow, viewer = ''): WireMessage {
    const { nick, avatar } = this.profiles.of(row.sender)
    const gone = row.revoked && row.sender !== viewer
    return {
      ID: row.id,
      type: row.type,
      payload: gone ? {} : JSON.parse(row.payload),
      conversationType: kindOf(row.thread),
      from: row.sender,
      to: row.receiver,
      nick,
      nameCard: row.name_card,
      avatar,
      time: row.time,
      sequence: row.seq,
      isRevoked: !!row.revoked,
      isPeerRead: !!row.is_read,
      ...JSON.parse(row.extra),
    } as WireMessage
  }
}

/** The fields in which a card's receiver writes the answer, by the card's kind. */
const answers: Record<string, string[] | undefined> = {
  customVisit: ['confirmStatus', 'confirmResult'],
  knowledgeBaseReview: ['status'],
}
