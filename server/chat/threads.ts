import type { Missed, WireConversation, WireMessage } from '../../src/chat/client/protocol'
import {
  CODE,
  TYPES,
  type ConversationType,
  type GroupProfile,
  type MessageElement,
} from '../../src/chat/client/types'
import type { ChatDatabase } from './database'
import { ChatRefusal, notAllowed, notFound } from './failure'
import type { Phone, Phones } from './phones'
import type { Profiles } from './profiles'

export interface GroupRow {
  id: string
  name: string
  avatar: string
  type: string
  owner: string
  introduction: string
  notification: string
  created_at: number
  members: number
  dissolved: number
}

interface ThreadRow {
  id: string
  kind: ConversationType
  last_seq: number
  last_time: number
  last_created: number
}

export interface ViewRow {
  user: string
  thread: string
  conversation: string
  member: number
  shown: number
  pinned: number
  unread: number
  read_seq: number
  from_seq: number
  remind: string
  name_card: string
  joined: number
}

export interface MessageRow {
  thread: string
  seq: number
  id: string
  sender: string
  receiver: string
  time: number
  type: string
  payload: string
  extra: string
  revoked: number
  peer_read: number
  kept: number
  created: number
  changed: number
  name_card: string
}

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
const missedPage = 300
const listChunk = 100
/** An open page shows the newest: older messages tell that they were read when they are loaded. */
const readReports = 300

const fields = `m.*, coalesce(s.name_card, '') as name_card`
const bySender = `left join chat_view s on s.user = m.sender and s.thread = m.thread`
const messages = `select ${fields} from chat_message m ${bySender}`
const notDeletedBy = (user: '?' | 'v.user') => `not exists
  (select 1 from chat_deleted d where d.user = ${user} and d.thread = m.thread and d.seq = m.seq)`
/** Reads from the user's conversations to their messages: few of many thousands are wanted. */
const messagesOfMember = `select ${fields} from chat_view v
  cross join chat_thread t on t.id = v.thread cross join chat_message m on m.thread = v.thread ${bySender}
  where v.user = ? and v.member = 1 and m.seq > v.from_seq and ${notDeletedBy('v.user')}`

export const groupThread = (groupID: string) => TYPES.GROUP + groupID

/** The thread behind a conversation id of this user. */
export function threadOf(user: string, conversationID: string) {
  if (conversationID === TYPES.SYSTEM) return TYPES.SYSTEM + user
  if (conversationID.startsWith(TYPES.GROUP)) return conversationID
  if (conversationID.startsWith(TYPES.C2C)) return [user, conversationID.slice(3)].sort().join('|')
  throw notFound('会话不存在')
}

const kindOf = (thread: string): ConversationType =>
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

  // ---- Sending

  send(draft: Draft, phone?: Phone) {
    const known = this.byId(draft.ID)
    if (known) {
      if (known.sender !== draft.from) throw notAllowed('消息编号已被使用')
      return this.accepted(known, true)
    }
    const { from, to, conversationType } = draft
    if (conversationType === TYPES.GROUP) this.memberView(from, groupThread(to))
    else {
      if (!this.profiles.isHere(to)) throw new ChatRefusal(CODE.UNKNOWN_RECEIVER, '该人员未启用聊天功能')
      if (this.db.get('select 1 from chat_block where user = ? and blocked = ?', to, from))
        throw new ChatRefusal(CODE.BLOCKED, '消息已发出，但被对方拒收了')
    }
    return this.accepted(this.append(draft, phone))
  }

  /** What came a second time may no longer be the newest of its conversation. */
  private accepted(row: MessageRow, again = false) {
    const { sender, thread, receiver } = row
    const isMember = this.view(sender, thread)?.member
    return {
      message: this.wire(row, sender),
      conversation: isMember ? this.conversation(sender, kindOf(thread) + receiver, again) : undefined,
    }
  }

  /** Stores a message and tells everyone whom it reaches. The rights are checked before. */
  append(draft: Draft, except?: Phone, at = this.now()): MessageRow {
    const { from, to, conversationType: kind, type, payload, ID } = draft
    const thread =
      kind === TYPES.GROUP
        ? groupThread(to)
        : kind === TYPES.SYSTEM
          ? TYPES.SYSTEM + to
          : threadOf(from, TYPES.C2C + to)
    const counts = type !== TYPES.GROUP_TIP
    const row = this.db.atomic(() => {
      const version = this.db.step()
      const { last_seq, last_time } = this.openThread(thread, kind, from, to)
      const seq = last_seq + 1
      // A clock set back must not put a message before the one it answers.
      const time = Math.max(Math.floor(at / 1000), last_time)
      const { random = 0, priority = TYPES.PRIORITY_NORMAL, needReadReceipt = false, cloudCustomData } = draft
      const extra = JSON.stringify({ random, priority, needReadReceipt, cloudCustomData })
      this.db.run(
        `insert into chat_message
          (thread, seq, id, sender, receiver, time, type, payload, extra, created, changed)
          values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        ...[thread, seq, ID, from, to, time, type, JSON.stringify(payload), extra, version, version],
      )
      this.db.run(
        'update chat_thread set last_seq = ?, last_time = ?, last_created = ?, changed = ? where id = ?',
        ...[seq, time, version, version, thread],
      )
      this.db.run(
        `update chat_view set shown = 1, unread = unread + (? and user <> ? and remind <> 'block')
          where thread = ? and member = 1`,
        ...[Number(counts), from, thread],
      )
      if (type === TYPES.TEXT && kind === TYPES.GROUP && draft.payload.atUserList?.length)
        this.mention(thread, seq, from, draft.payload.atUserList)
      return this.byId(ID)!
    })
    this.announce(row, except)
    return row
  }

  private openThread(thread: string, kind: ConversationType, from: string, to: string) {
    const known = this.db.get<ThreadRow>('select * from chat_thread where id = ?', thread)
    if (known) return known
    this.db.run('insert into chat_thread (id, kind, changed) values (?, ?, ?)', thread, kind, this.db.version)
    const add = (user: string, conversation: string) =>
      this.db.run(
        'insert or ignore into chat_view (user, thread, conversation, changed) values (?, ?, ?, ?)',
        ...[user, thread, conversation, this.db.version],
      )
    if (kind === TYPES.SYSTEM) add(to, TYPES.SYSTEM)
    if (kind === TYPES.C2C) {
      add(from, TYPES.C2C + to)
      add(to, TYPES.C2C + from)
    }
    return { last_seq: 0, last_time: 0 }
  }

  private mention(thread: string, seq: number, from: string, users: string[]) {
    const all = users.includes(TYPES.EVERYONE)
    for (const { user } of this.members(thread)) {
      const me = users.includes(user)
      if (user === from || !(all || me)) continue
      const kind = all && me ? TYPES.AT_ALL_AND_ME : all ? TYPES.AT_ALL : TYPES.AT_ME
      this.db.run('insert into chat_mention values (?, ?, ?, ?)', user, thread, seq, kind)
    }
  }

  private announce(row: MessageRow, except?: Phone) {
    const message = JSON.stringify(this.wire(row))
    const common = this.common(row.thread)
    for (const view of this.members(row.thread)) {
      if (!this.phones.isConnected(view.user)) continue
      const side = JSON.stringify(this.side(view, common))
      this.phones.tell(view.user, `{"event":"message","message":${message},"conversation":${side}}`, except)
    }
  }

  // ---- Changing what was sent

  recall(user: string, ID: string) {
    const row = this.visibleMessage(user, ID)
    const group = this.group(row.thread)
    if (row.sender !== user && group?.owner !== user) throw notAllowed('只能撤回自己的消息')
    if (!row.revoked)
      this.db.atomic(() => {
        this.change(row, 'revoked = 1')
        this.db.run(
          `update chat_view set unread = max(unread - 1, 0)
            where thread = ? and member = 1 and user <> ? and read_seq < ? and unread > 0 and remind <> 'block'`,
          ...[row.thread, row.sender, row.seq],
        )
        this.db.run('delete from chat_mention where thread = ? and seq = ?', row.thread, row.seq)
      })
    return this.announceChange(ID, user)
  }

  /** The sender changes it all; the receiver answers in the data of the cards that ask for an answer. */
  modify(user: string, ID: string, payload: object) {
    const row = this.visibleMessage(user, ID)
    if (row.revoked) throw notAllowed('消息已撤回')
    let next = payload
    if (row.sender !== user) {
      const held = JSON.parse(row.payload) as { description?: string }
      const asks = row.type === TYPES.CUSTOM && answerable.includes(held.description ?? '')
      if (!asks || row.receiver !== user || !('data' in payload)) throw notAllowed('只能修改自己的消息')
      next = { ...held, data: payload.data }
    }
    this.db.atomic(() => this.change(row, 'payload = ?', JSON.stringify(next)))
    return this.announceChange(ID, user)
  }

  private change({ thread, seq }: MessageRow, fields: string, ...values: string[]) {
    const version = this.db.step()
    this.db.run(
      `update chat_message set ${fields}, changed = ? where thread = ? and seq = ?`,
      ...[...values, version, thread, seq],
    )
    this.db.run('update chat_thread set changed = ? where id = ?', version, thread)
  }

  private announceChange(ID: string, caller: string) {
    const row = this.byId(ID)!
    const common = this.common(row.thread)
    for (const view of this.members(row.thread)) {
      const { user, shown } = view
      if (!this.phones.isConnected(user)) continue
      this.phones.tell(user, { event: 'changed', messages: [this.wire(row, user)] })
      if (shown) this.phones.tell(user, { event: 'conversations', list: [this.whole(view, common)] })
    }
    return { message: this.wire(row, caller) }
  }

  deleteForOneself(user: string, IDs: string[]) {
    const rows = IDs.map(ID => this.visibleMessage(user, ID))
    this.db.atomic(() => {
      for (const { thread, seq } of rows) {
        this.db.run('insert or ignore into chat_deleted values (?, ?, ?)', user, thread, seq)
        this.changeView(user, thread, 'shown = shown')
      }
    })
    for (const thread of new Set(rows.map(row => row.thread)))
      this.tellConversation(user, this.view(user, thread)!.conversation)
  }

  // ---- One's own side of a conversation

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
    const read = this.db.atomic(() => {
      const { unread } = this.db.get<{ unread: number }>(
        `select count(*) as unread from chat_message m
          where m.thread = ? and m.seq > ? and m.sender <> ? and m.type <> ? and m.revoked = 0`,
        ...[thread, last, user, TYPES.GROUP_TIP],
      )!
      this.changeView(user, thread, 'unread = min(unread, ?), read_seq = ?', unread, last)
      this.db.run('delete from chat_mention where user = ? and thread = ? and seq <= ?', user, thread, last)
      if (!conversationID.startsWith(TYPES.C2C)) return []
      const { version } = this.db
      this.db.run(
        `update chat_message set peer_read = ?
          where thread = ? and seq > ? and seq <= ? and sender <> ? and peer_read = 0`,
        ...[version, thread, view.read_seq, last, user],
      )
      this.db.run('update chat_thread set changed = ? where id = ?', version, thread)
      return this.db.all<MessageRow>(
        `${messages} where m.thread = ? and m.peer_read = ? order by m.seq desc limit ?`,
        ...[thread, version, readReports],
      )
    })
    this.tellConversation(user, conversationID)
    if (!read.length) return
    const peer = conversationID.slice(TYPES.C2C.length)
    this.phones.tell(peer, {
      event: 'read',
      messages: read.map(row => this.wire(row, peer)),
    })
  }

  pin(user: string, conversationID: string, pinned: boolean) {
    const thread = threadOf(user, conversationID)
    if (!this.view(user, thread)?.shown) throw notFound('会话不存在')
    this.db.atomic(() => this.changeView(user, thread, 'pinned = ?', Number(pinned)))
    this.tellConversation(user, conversationID)
  }

  /** Off the list until the next message; the messages stay. */
  hide(user: string, conversationID: string) {
    const thread = threadOf(user, conversationID)
    this.db.atomic(() => {
      this.changeView(user, thread, 'shown = 0, pinned = 0, unread = 0')
      this.db.run('delete from chat_mention where user = ? and thread = ?', user, thread)
    })
    this.phones.tell(user, { event: 'conversationRemoved', conversationID })
  }

  changeView(user: string, thread: string, fields: string, ...values: (string | number)[]) {
    this.db.run(
      `update chat_view set ${fields}, changed = ? where user = ? and thread = ?`,
      ...[...values, this.db.step(), user, thread],
    )
  }

  /** The conversation as it stands now, on every phone of the user. */
  tellConversation(user: string, conversationID: string) {
    if (!this.phones.isConnected(user)) return
    const view = this.view(user, threadOf(user, conversationID))
    if (view?.shown)
      this.phones.tell(user, { event: 'conversations', list: [this.conversation(user, conversationID)] })
  }

  // ---- Reading

  conversation(user: string, conversationID: string, withLast = true): WireConversation {
    const thread = threadOf(user, conversationID)
    const view = this.view(user, thread)
    if (thread.startsWith(TYPES.GROUP) && !view?.member) throw notAllowed('你不在该群聊中')
    const common = this.common(thread)
    if (!view) return this.side({ user, thread, conversation: conversationID }, common)
    return withLast ? this.whole(view, common) : this.side(view, common)
  }

  /** What a conversation is for everyone in it. */
  private common(thread: string) {
    const group = this.group(thread)
    const row = this.db.get<ThreadRow>('select last_created from chat_thread where id = ?', thread)
    return {
      type: kindOf(thread),
      groupProfile: group && groupProfile(group),
      order: row?.last_created ?? 0,
    }
  }

  /** What it is for one of them. */
  private side(
    view: Pick<ViewRow, 'user' | 'thread' | 'conversation'> & Partial<ViewRow>,
    common: ReturnType<Threads['common']>,
  ): WireConversation {
    const { user, thread, conversation, unread = 0, pinned = 0 } = view
    const peer = common.type === TYPES.C2C ? conversation.slice(TYPES.C2C.length) : ''
    const friend =
      peer &&
      this.db.get<{ remark: string }>(
        'select remark from chat_friend where user = ? and friend = ?',
        user,
        peer,
      )
    const mentions = unread
      ? this.db.all<{ seq: number; kind: number }>(
          'select seq, kind from chat_mention where user = ? and thread = ?',
          user,
          thread,
        )
      : []
    return {
      ...common,
      conversationID: conversation,
      remark: friend ? friend.remark : '',
      userProfile: peer ? this.profiles.of(peer) : undefined,
      unreadCount: unread,
      isPinned: !!pinned,
      groupAtInfoList: mentions.map(({ seq, kind }) => ({ atTypeArray: [kind], messageSequence: seq })),
    }
  }

  private whole(view: ViewRow, common: ReturnType<Threads['common']>): WireConversation {
    const { user, thread, from_seq } = view
    const last = this.db.get<MessageRow>(
      `${messages} where m.thread = ? and m.seq > ? and ${notDeletedBy('?')} order by m.seq desc limit 1`,
      ...[thread, from_seq, user],
    )
    return { ...this.side(view, common), lastMessage: last && this.wire(last, user) }
  }

  /** A page of history, oldest first, before the message of the given id. */
  history(user: string, conversationID: string, before: string, count = pageSize) {
    const thread = threadOf(user, conversationID)
    const view = this.view(user, thread)
    if (conversationID.startsWith(TYPES.GROUP) && !view?.member) throw notAllowed('你不在该群聊中')
    const end = before ? this.visibleMessage(user, before) : undefined
    if (end && end.thread !== thread) throw notFound('消息不存在')
    const limit = Math.min(Math.max(count, 1), pageSize)
    const rows = this.db.all<MessageRow>(
      `${messages} where m.thread = ? and m.seq > ? and m.seq < ? and ${notDeletedBy('?')}
        order by m.seq desc limit ?`,
      ...[thread, view?.from_seq ?? 0, end?.seq ?? Number.MAX_SAFE_INTEGER, user, limit + 1],
    )
    const reachedStart = rows.length <= limit
    const page = rows.slice(0, limit).reverse()
    return {
      messageList: page.map(row => this.wire(row, user)),
      nextReqMessageID: reachedStart ? '' : page[0].id,
      reachedStart,
    }
  }

  /** What happened since a phone last knew everything. The phone is live when nothing more follows. */
  missed(phone: Phone, since: number, listSince: number): Missed {
    const { user } = phone
    const reset = since > this.db.version
    if (reset || !since) {
      phone.live = true
      this.sendList(phone, 0)
      return {
        version: this.db.version,
        more: false,
        reset,
        messages: [],
        changed: [],
        read: [],
        removed: [],
      }
    }
    const added = this.db.all<MessageRow>(
      `${messagesOfMember} and t.last_created > ? and m.created > ? order by m.created limit ?`,
      ...[user, since, since, missedPage],
    )
    const more = added.length === missedPage
    const version = more ? added[missedPage - 1].created : this.db.version
    const changed = this.db.all<MessageRow>(
      `${messagesOfMember} and t.changed > ? and m.changed > ? and m.changed <= ? and m.created <= ?
        order by m.changed`,
      ...[user, since, since, version, since],
    )
    const read = this.db.all<MessageRow>(
      `${messagesOfMember} and t.changed > ? and m.peer_read > ? and m.peer_read <= ? and m.sender = ?
        order by m.seq desc limit ?`,
      ...[user, since, since, version, user, readReports],
    )
    if (!more) {
      phone.live = true
      this.sendList(phone, listSince)
    }
    return {
      version,
      more,
      reset: false,
      messages: added.map(row => this.wire(row, user)),
      changed: changed.map(row => this.wire(row, user)),
      read: read.map(row => this.wire(row, user)),
      removed: more
        ? []
        : this.db
            .all<ViewRow>(
              'select conversation from chat_view where user = ? and shown = 0 and changed > ?',
              user,
              listSince,
            )
            .map(view => view.conversation),
    }
  }

  private sendList(phone: Phone, since: number) {
    const views = this.db.all<ViewRow>(
      `select v.* from chat_view v join chat_thread t on t.id = v.thread
        where v.user = ? and v.shown = 1 and (v.changed > ? or t.changed > ?)`,
      ...[phone.user, since, since],
    )
    for (let start = 0; start < views.length; start += listChunk)
      this.phones.tellAlone(phone, {
        event: 'conversations',
        list: views.slice(start, start + listChunk).map(view => this.whole(view, this.common(view.thread))),
      })
  }

  // ---- Look-ups

  view = (user: string, thread: string) =>
    this.db.get<ViewRow>('select * from chat_view where user = ? and thread = ?', user, thread)

  members = (thread: string) =>
    this.db.all<ViewRow>('select * from chat_view where thread = ? and member = 1 order by joined', thread)

  memberView(user: string, thread: string) {
    const view = this.view(user, thread)
    if (!view?.member) throw notAllowed('你不在该群聊中')
    return view
  }

  group = (thread: string) =>
    thread.startsWith(TYPES.GROUP)
      ? this.db.get<GroupRow>('select * from chat_group where id = ?', thread.slice(TYPES.GROUP.length))
      : undefined

  byId = (ID: string) => this.db.get<MessageRow>(`${messages} where m.id = ?`, ID)

  /** A message that the user may see. */
  visibleMessage(user: string, ID: string) {
    const row = this.byId(ID)
    const view = row && this.view(user, row.thread)
    if (!view?.member || row!.seq <= view.from_seq) throw notFound('消息不存在')
    return row!
  }

  /** What was recalled only its sender still sees, to write it anew. */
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
      isPeerRead: !!row.peer_read,
      ...JSON.parse(row.extra),
    } as WireMessage
  }
}

/** Cards whose receiver writes the answer into the message. */
const answerable = ['customVisit', 'knowledgeBaseReview']
