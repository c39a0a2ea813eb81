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
import { updateEntry } from './historyEntries'
import type { Phone, Phones, FramePart } from './phones'
import type { Profiles } from './profiles'
import { notAllowed, notFound } from './refusals'

export type MessageDraft = MessageElement & {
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
/** In seconds. Recalls are accepted this long after the time limit, since phones may have been offline. */
const recallGrace = 86_400
/** Phones get read receipts for this many messages at once, and mark earlier ones as read themselves. */
export const maxReadReceipts = 300

/** Per conversation. Phones only get the newest unread mentions. */
const maxMentions = 20

/** Columns of a `MessageRow`, for queries of `chat_message m` with `senderAndReceiverViews`. */
export const messageColumns = `m.*, coalesce(s.name_card, '') as name_card,
  coalesce(m.seq <= r.read_seq, 0) as is_read`
export const senderAndReceiverViews = `left join chat_view s on s.user = m.sender and s.thread = m.thread
  left join chat_view r on r.user = m.receiver and r.thread = m.thread`
export const notDeletedBy = (user: '?' | 'v.user') => `not exists
  (select 1 from chat_deleted d where d.user = ${user} and d.thread = m.thread and d.seq = m.seq)`
const selectMessages = `select ${messageColumns} from chat_message m ${senderAndReceiverViews}`

/** In bytes. Searches of all conversations skip larger messages. */
export const maxSearchedSize = 400_000
/**
 * In bytes. Conversation lists leave out the content of larger messages, except texts: reading a thousand took 1.3 s.
 */
const maxPreviewSize = 20_000
/** In bytes. Conversation lists only contain the first 200 characters of longer texts. */
const maxPreviewTextSize = 1000
const selectPreviews = selectMessages.replace(
  'm.*',
  `m.thread, m.seq, m.id, m.sender, m.receiver, m.time, m.type, m.extra, m.revoked, m.peer_read, m.created, m.changed,
    case when m.type = '${TYPES.TEXT}' and octet_length(m.payload) > ${maxPreviewTextSize}
        then json_object('text', substr(m.payload ->> 'text', 1, 200))
      when octet_length(m.payload) <= ${maxPreviewSize} then m.payload
      when m.type = '${TYPES.CUSTOM}'
        then json_object('description', m.payload ->> 'description', 'data', '{}', 'extension', '')
      else '{}' end as payload`,
)

type PartialView = Pick<ViewRow, 'user' | 'thread' | 'conversation'> & Partial<ViewRow>
type LastMessage = Pick<MessageRow, 'seq' | 'sender'>

export const groupThread = (groupID: string) => TYPES.GROUP + groupID

/** Size of the messages in a response, in bytes. Phones request the rest. */
const maxResponseSize = 1_000_000

/** Messages with more characters are encoded once for all phones. Shorter ones are faster as part of each frame. */
const minSharedLength = 2000

/** Typical size of a message without its content, in bytes. */
const messageOverhead = 500

const viewBatchSize = 100

/** Returns how many of the first messages fit into a response. The first one may be of any size. */
export function countFitting(messages: { size: number }[], maxSize = maxResponseSize) {
  let sum = 0
  const end = messages.findIndex(
    ({ size }, index) => (sum += size + messageOverhead) > Math.min(maxSize, maxResponseSize) && index > 0,
  )
  return end < 0 ? messages.length : end
}

/** Returns the id of the thread behind a user's conversation. */
export function threadOf(user: string, conversationID: string) {
  if (conversationID === TYPES.SYSTEM) return TYPES.SYSTEM + user
  if (conversationID.startsWith(TYPES.GROUP)) return conversationID
  if (conversationID.startsWith(TYPES.C2C)) return [user, conversationID.slice(3)].sort().join('|')
  throw notFound('会话不存在')
}

export const conversationTypeOf = (thread: string): ConversationType =>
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

export class Threads {
  constructor(
    private readonly db: ChatDatabase,
    private readonly profiles: Profiles,
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  // ---- New messages

  /**
   * Stores a message and sends it to all members, except to `exceptPhone`, which has it already. It isn't unread for
   * its sender and `knownTo`. Callers have to check permissions first.
   */
  append(
    draft: MessageDraft,
    {
      exceptPhone,
      at = this.now(),
      knownTo = [],
    }: { exceptPhone?: Phone; at?: number; knownTo?: string[] } = {},
  ): MessageRow {
    const { from, to, conversationType: kind, type, payload, ID } = draft
    const thread = kind === TYPES.SYSTEM ? TYPES.SYSTEM + to : threadOf(from, kind + to)
    const countsAsUnread = type !== TYPES.GROUP_TIP
    const row = this.db.atomic(() => {
      const version = this.db.nextVersion()
      const { last_seq, last_time } = this.findOrCreateThread(thread, kind, from, to)
      const seq = last_seq + 1
      // Replies must stay after the message they answer, even if the server's clock is set back.
      const time = Math.max(Math.floor(at / 1000), last_time)
      const { random = 0, priority = TYPES.PRIORITY_NORMAL, needReadReceipt = false, cloudCustomData } = draft
      const text = JSON.stringify(payload)
      this.saveFileReferences(ID, text)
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
        Number(countsAsUnread),
        JSON.stringify([from, ...knownTo]),
        thread,
      )
      // Phones only report that unread messages were read, so the sender would see "未读" for good.
      if ([from, ...knownTo].includes(to))
        this.db.run(
          'update chat_view set read_seq = ? where user = ? and thread = ? and unread = 0',
          ...[seq, to, thread],
        )
      if (type === TYPES.TEXT && kind === TYPES.GROUP && draft.payload.atUserList?.length)
        this.addMentions(thread, seq, from, draft.payload.atUserList)
      return this.byId(ID)!
    })
    this.sendToMembers(row, exceptPhone)
    return row
  }

  /** Sorts conversation lists by time again, after messages with an earlier time were added. */
  sortByTime() {
    const threads = this.db.all<{ id: string }>('select id from chat_thread order by last_time, last_created')
    for (const { id } of threads)
      this.db.update('chat_thread', { last_created: this.db.nextVersion() }, { id })
  }

  private findOrCreateThread(thread: string, kind: ConversationType, from: string, to: string) {
    const existing = this.db.get<ThreadRow>('select * from chat_thread where id = ?', thread)
    if (existing) return existing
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

  /** Only the owner of a group can mention everyone. */
  private addMentions(thread: string, seq: number, from: string, users: string[]) {
    const isForAll = users.includes(TYPES.EVERYONE) && this.group(thread)?.owner === from
    const mentionedUsers = new Set(users)
    const mentions = this.memberIDs(thread)
      .filter(user => user !== from && (isForAll || mentionedUsers.has(user)))
      .map(user => [
        user,
        isForAll && mentionedUsers.has(user) ? TYPES.AT_ALL_AND_ME : isForAll ? TYPES.AT_ALL : TYPES.AT_ME,
      ])
    this.db.run(
      `insert into chat_mention (user, thread, seq, kind)
        select value ->> 0, ?, ?, value ->> 1 from json_each(?)`,
      ...[thread, seq, JSON.stringify(mentions)],
    )
  }

  private sendToMembers(row: MessageRow, exceptPhone?: Phone) {
    const message = this.encodeMessage(row)
    const encodeConversation = this.conversationEncoder(row.thread)
    const users = this.memberIDs(row.thread).filter(this.phones.isConnected)
    while (users.length) {
      const batch = users.splice(0, viewBatchSize)
      let views: ViewRow[] | undefined
      for (const user of batch) {
        const conversation = () => {
          // Views are read for the whole batch at once. One by one, thousands took 50% longer.
          views ??= this.viewsOf(batch, row.thread)
          return [`,"conversation":${encodeConversation(views.find(view => view.user === user)!)}}`]
        }
        this.phones.sendToUser(user, ['{"event":"message","message":', message, conversation], exceptPhone)
      }
    }
  }

  // ---- Changing messages

  /** Called when a message is recalled, to remove data that belongs to it. */
  readonly onRecall = new Set<(message: MessageRow) => void>()

  recall(user: string, ID: string) {
    const row = this.visibleMessage(user, ID)
    const { sender: from, time } = row
    const ownerID = this.group(row.thread)?.owner
    const permission = recallPermission(
      { from, time },
      { user, ownerID, now: this.now(), grace: recallGrace },
    )
    if (permission === 'stranger') throw notAllowed('只能撤回自己的消息')
    if (permission === 'late' && !row.revoked) throw notAllowed('超过24小时的消息无法撤回')
    if (!row.revoked)
      this.db.atomic(() => {
        const recalledBy = from === user ? undefined : user
        this.updateMessage(row, {
          revoked: 1,
          extra: JSON.stringify({ ...JSON.parse(row.extra), recalledBy }),
        })
        this.decrementUnread(row)
        this.db.remove('chat_mention', { thread: row.thread, seq: row.seq })
        for (const handle of this.onRecall) handle(row)
      })
    return this.sendChange(ID, user)
  }

  /** Only changes unread counts that include the message: hiding a conversation resets its count. */
  private decrementUnread({ thread, seq, sender }: MessageRow) {
    const later = this.db.all<{ sender: string; number: number }>(
      `select sender, count(*) as number from chat_message
        where thread = ? and seq > ? and type <> ? and revoked = 0 group by sender`,
      ...[thread, seq, TYPES.GROUP_TIP],
    )
    const laterCount = later.reduce((sum, { number }) => sum + number, 0)
    const countBySender = new Map(later.map(({ sender, number }) => [sender, number]))
    const viewsToUpdate = this.members(thread)
      .filter(({ user, read_seq }) => user !== sender && read_seq < seq)
      .filter(({ user, unread }) => unread > laterCount - (countBySender.get(user) ?? 0))
    this.db.run(
      `update chat_view set unread = unread - 1
        where thread = ? and user in (select value from json_each(?))`,
      ...[thread, JSON.stringify(viewsToUpdate.map(({ user }) => user))],
    )
  }

  modify(user: string, ID: string, payload: object) {
    const row = this.unrecalledMessage(user, ID)
    if (row.sender !== user) throw notAllowed('只能修改自己的消息')
    this.db.atomic(() => this.updateMessage(row, { payload: JSON.stringify(payload) }))
    return this.sendChange(ID, user)
  }

  /**
   * Changes single fields in the data of a card, and keeps simultaneous changes to other fields. The receiver may
   * only change fields that answer the card.
   */
  changeData(user: string, ID: string, fields: Record<string, unknown>) {
    const row = this.unrecalledMessage(user, ID)
    const payload = JSON.parse(row.payload) as Partial<CustomMessagePayload>
    const answerFields = row.receiver === user ? (answerFieldsOfCards[payload.description ?? ''] ?? []) : []
    if (row.sender !== user && !Object.keys(fields).every(name => answerFields.includes(name)))
      throw notAllowed('只能修改自己的消息')
    const data = row.type === TYPES.CUSTOM ? this.db.setJsonFields(payload.data ?? '', fields) : undefined
    if (data === undefined) throw notAllowed('该消息无法修改')
    this.db.atomic(() => this.updateMessage(row, { payload: JSON.stringify({ ...payload, data }) }))
    return this.sendChange(ID, user)
  }

  private unrecalledMessage(user: string, ID: string) {
    const row = this.visibleMessage(user, ID)
    if (row.revoked) throw notAllowed('消息已撤回')
    return row
  }

  private updateMessage(row: MessageRow, fields: { revoked: 1; extra: string } | { payload: string }) {
    const { thread, seq, id } = row
    if ('payload' in fields && fields.payload.length > Math.max(maxContentLength, row.payload.length))
      throw notAllowed('内容过长，请删减后重试')
    const changed = this.db.nextVersion()
    if ('payload' in fields) this.saveFileReferences(id, fields.payload)
    this.db.update('chat_message', { ...fields, changed }, { thread, seq })
    updateEntry(this.db, { ...row, ...fields })
    this.db.update('chat_thread', { changed }, { id: thread })
  }

  /** Stores which files the message contains: everybody who can see it may open them. */
  private saveFileReferences(ID: string, payload: string) {
    addFileReferences((sql, ...values) => this.db.run(sql, ...values), ID, payload)
  }

  private sendChange(ID: string, caller: string) {
    const row = this.byId(ID)!
    const encodeConversation = this.conversationEncoder(row.thread)
    const cache = new Map<string, FramePart>()
    /** Cached, since all members except the sender get the same text. */
    const messageJson = ({ seq, sender }: LastMessage, user: string, select = selectMessages) => {
      const key = [seq, sender === user, select === selectMessages].join()
      const cached = cache.get(key)
      if (cached) return cached
      const [message] = this.db.all<MessageRow>(`${select} where m.thread = ? and m.seq = ?`, row.thread, seq)
      const text = this.encodeMessage(message, user)
      cache.set(key, text)
      return text
    }
    let last: LastMessage | undefined
    for (const user of this.memberIDs(row.thread)) {
      if (!this.phones.isConnected(user)) continue
      this.phones.sendToUser(user, ['{"event":"changed","messages":[', () => [messageJson(row, user)], ']}'])
      const conversation = () => {
        const view = this.view(user, row.thread)!
        if (!view.shown) return []
        const seq = this.latestSeqOf(view) ?? 0
        // Reused, since nearly all members have the same last message.
        if (last?.seq !== seq)
          last = this.db.get<LastMessage>(
            'select seq, sender from chat_message where thread = ? and seq = ?',
            ...[row.thread, seq],
          )
        const json = encodeConversation(view)
        return last
          ? [`${json.slice(0, -1)},"lastMessage":`, messageJson(last, user, selectPreviews), '}']
          : [json]
      }
      this.phones.sendToUser(user, ['{"event":"conversations","list":[', conversation, ']}'])
    }
    return { message: this.toWireMessage(row, caller) }
  }

  private encodeMessage(row: MessageRow, viewer = ''): FramePart {
    const text = JSON.stringify(this.toWireMessage(row, viewer))
    return text.length > minSharedLength ? Buffer.from(text) : text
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
    this.phones.sendToUser(user, { event: 'deleted', IDs })
    for (const thread of new Set(rows.map(row => row.thread)))
      this.sendConversation(user, this.view(user, thread)!.conversation)
  }

  // ---- A user's own view of a conversation

  /** Called when a user has read all messages of a conversation. */
  readonly onRead = new Set<(user: string, conversationID: string) => void>()

  /** `upTo` is the `db.version` up to which the user has seen the messages. Newer ones stay unread. */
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
      const hasReadReceipts = conversationID.startsWith(TYPES.C2C)
      return { unread, read: hasReadReceipts ? this.markPeerRead(user, thread, view.read_seq, last) : [] }
    })
    if (!unread) for (const handle of this.onRead) handle(user, conversationID)
    this.sendConversation(user, conversationID)
    if (!read.length) return
    const peer = conversationID.slice(TYPES.C2C.length)
    this.phones.sendToUser(peer, { event: 'read', messages: read.map(row => this.toWireMessage(row, peer)) })
  }

  /**
   * Returns the messages whose sender gets read receipts: the newest that fit into a response. Stores the receipts
   * for phones that are offline.
   */
  private markPeerRead(user: string, thread: string, afterSeq: number, upTo: number) {
    const changed = this.db.version
    const read = this.selectFitting(
      'where m.thread = ? and m.seq > ? and m.seq <= ? and m.sender <> ? order by m.seq desc limit ?',
      ...[thread, afterSeq, upTo, user, maxReadReceipts],
    )
    this.db.run(
      'update chat_message set peer_read = ? where thread = ? and seq in (select value from json_each(?))',
      ...[changed, thread, JSON.stringify(read.map(({ seq }) => seq))],
    )
    this.db.update('chat_thread', { changed }, { id: thread })
    return read
  }

  /** Returns the first messages that match and fit into a response. */
  selectFitting(condition: string, ...values: (string | number)[]) {
    const found = this.db.all<{ id: string; size: number }>(
      `select m.id, octet_length(m.payload) as size from chat_message m ${condition}`,
      ...values,
    )
    return this.getMessages(found.slice(0, countFitting(found)).map(({ id }) => id))
  }

  pin(user: string, conversationID: string, pinned: boolean) {
    const thread = threadOf(user, conversationID)
    if (!this.view(user, thread)?.shown) throw notFound('会话不存在')
    this.db.atomic(() => this.changeView(user, thread, { pinned: Number(pinned) }))
    this.sendConversation(user, conversationID)
  }

  /**
   * Hides a conversation until its next message. The messages stay. If others have written since `upTo` (see
   * `markRead`), such as while the request waited for a connection, only sends the conversation again.
   */
  hide(user: string, conversationID: string, upTo = this.db.version) {
    const thread = threadOf(user, conversationID)
    const isNewer = 'thread = ? and created > ? and sender <> ?'
    if (this.db.get(`select 1 from chat_message where ${isNewer}`, thread, upTo, user))
      return this.sendConversation(user, conversationID)
    this.db.atomic(() => {
      this.changeView(user, thread, { shown: 0, pinned: 0, unread: 0 })
      this.db.remove('chat_mention', { user, thread })
    })
    this.phones.sendToUser(user, { event: 'conversationRemoved', conversationID })
  }

  /** Without `fields`, only makes offline phones load the conversation again. */
  changeView(user: string, thread: string, fields: Record<string, string | number> = {}) {
    this.db.update('chat_view', { ...fields, changed: this.db.nextVersion() }, { user, thread })
  }

  /** Sends a user's new name to the people in their private chats. */
  sendNameChange(user: string) {
    const conversationID = TYPES.C2C + user
    const peers = this.db.all<ViewRow>(
      `select peer.* from chat_view as own join chat_view as peer on peer.thread = own.thread
        where own.user = ? and peer.conversation = ?`,
      user,
      conversationID,
    )
    for (const peer of peers) {
      this.changeView(peer.user, peer.thread)
      this.sendConversation(peer.user, conversationID)
    }
  }

  sendConversation(user: string, conversationID: string) {
    if (!this.phones.isConnected(user)) return
    const list = this.shownConversations(user, [conversationID])
    if (list.length) this.phones.sendToUser(user, { event: 'conversations', list })
  }

  // ---- Reading

  conversation(user: string, conversationID: string, withLast = true): WireConversation {
    const thread = threadOf(user, conversationID)
    const view = this.readableView(user, thread)
    if (view && withLast) return this.withLastMessage(view)
    return this.withoutLastMessage(
      view ?? { user, thread, conversation: conversationID },
      this.sharedFields(thread),
    )
  }

  /** Only returns conversations in the user's list. */
  shownConversations(user: string, conversationIDs: string[]) {
    const views = conversationIDs.flatMap(id => this.view(user, threadOf(user, id)) ?? [])
    return views.filter(({ shown }) => shown).map(view => this.withLastMessage(view))
  }

  private sharedFields(thread: string) {
    const group = this.group(thread)
    const row = this.db.get<ThreadRow>('select last_created from chat_thread where id = ?', thread)
    return {
      type: conversationTypeOf(thread),
      groupProfile: group && groupProfile(group),
      order: row?.last_created ?? 0,
    }
  }

  /** Returns a fast function that encodes the conversation for one member, without its last message. */
  private conversationEncoder(thread: string) {
    const common = this.sharedFields(thread)
    const sharedJson = JSON.stringify(common).slice(0, -1)
    const mentionedUsers = new Set(
      this.db
        .all<{ user: string }>('select distinct user from chat_mention where thread = ?', thread)
        .map(({ user }) => user),
    )
    return (view: ViewRow) =>
      `${sharedJson},${JSON.stringify(this.memberFields(view, common, mentionedUsers.has(view.user))).slice(1)}`
  }

  private withoutLastMessage = (
    view: PartialView,
    common: ReturnType<Threads['sharedFields']>,
  ): WireConversation => ({
    ...common,
    ...this.memberFields(view, common),
  })

  private memberFields(
    { user, thread, conversation, unread = 0, pinned = 0, remind }: PartialView,
    common: ReturnType<Threads['sharedFields']>,
    mayHaveMentions = true,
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
      unread && mayHaveMentions
        ? this.db.all<{ seq: number; kind: number }>(
            'select seq, kind from chat_mention where user = ? and thread = ? order by seq desc limit ?',
            ...[user, thread, maxMentions],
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

  withLastMessage(view: ViewRow, common = this.sharedFields(view.thread)): WireConversation {
    const { user, thread } = view
    const seq = this.latestSeqOf(view) ?? 0
    const last = this.db.get<MessageRow>(`${selectPreviews} where m.thread = ? and m.seq = ?`, thread, seq)
    return { ...this.withoutLastMessage(view, common), lastMessage: last && this.toWireMessage(last, user) }
  }

  /**
   * Returns the `seq` of the last message that the user can see. Only reads the index, since some messages are long.
   */
  private latestSeqOf = ({ user, thread, from_seq }: ViewRow) =>
    this.db.get<{ seq: number }>(
      `select m.seq from chat_message m indexed by chat_message_created
        where m.thread = ? and +m.seq > ? and ${notDeletedBy('?')} order by m.created desc limit 1`,
      ...[thread, from_seq, user],
    )?.seq

  /** Returns messages in the order in which they were sent. */
  getMessages = (ids: string[]) =>
    this.db.all<MessageRow>(
      `${selectMessages} where m.id in (select value from json_each(?)) order by m.created`,
      JSON.stringify(ids),
    )

  /** Returns a page of messages before `beforeID`, oldest first. */
  history(user: string, conversationID: string, beforeID: string, count = pageSize) {
    const thread = threadOf(user, conversationID)
    const view = this.readableView(user, thread)
    const beforeMessage = beforeID ? this.visibleMessage(user, beforeID) : undefined
    if (beforeMessage && beforeMessage.thread !== thread) throw notFound('消息不存在')
    const limit = Math.min(Math.max(count, 1), pageSize)
    const before = `where m.thread = ? and m.seq > ? and m.seq < ? and ${notDeletedBy('?')}
      order by m.seq desc limit ?`
    const place = [thread, view?.from_seq ?? 0, beforeMessage?.seq ?? Number.MAX_SAFE_INTEGER, user]
    const sizes = this.db.all<{ size: number }>(
      `select octet_length(m.payload) as size from chat_message m ${before}`,
      ...[...place, limit + 1],
    )
    const pageLength = Math.min(countFitting(sizes), limit)
    const reachedStart = sizes.length <= pageLength
    const page = this.db.all<MessageRow>(`${selectMessages} ${before}`, ...[...place, pageLength]).reverse()
    return {
      messageList: page.map(row => this.toWireMessage(row, user)),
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

  /** Returns only chat accounts. For 2,000 members this takes 0.2 ms, and `members` 5 ms. */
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

  /** Returns nothing if two people haven't written to each other yet. Throws if the user isn't in the group. */
  readableView = (user: string, thread: string) =>
    thread.startsWith(TYPES.GROUP) ? this.requireMember(user, thread) : this.view(user, thread)

  group = (thread: string) =>
    thread.startsWith(TYPES.GROUP)
      ? this.db.get<GroupRow>('select * from chat_group where id = ?', thread.slice(TYPES.GROUP.length))
      : undefined

  latestMessageOf = (sender: string, thread: string) =>
    this.db.get<MessageRow>(
      'select * from chat_message where thread = ? and sender = ? order by seq desc limit 1',
      thread,
      sender,
    )

  byId = (ID: string) => this.db.get<MessageRow>(`${selectMessages} where m.id = ?`, ID)

  isVisible(user: string, { thread, seq }: Pick<MessageRow, 'thread' | 'seq'>) {
    const view = this.view(user, thread)
    return !!view?.member && seq > view.from_seq
  }

  /** Throws if the user may not read the message. */
  visibleMessage(user: string, ID: string) {
    const row = this.byId(ID)
    if (!row || !this.isVisible(user, row)) throw notFound('消息不存在')
    return row
  }

  /** Only the sender still gets the content of a recalled message, to edit it again. */
  toWireMessage(row: MessageRow, viewer = ''): WireMessage {
    const { nick, avatar } = this.profiles.of(row.sender)
    const isHidden = row.revoked && row.sender !== viewer
    return {
      ID: row.id,
      type: row.type,
      payload: isHidden ? {} : JSON.parse(row.payload),
      conversationType: conversationTypeOf(row.thread),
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

/** Fields that the receiver of a card may change, by the card's `description`. */
const answerFieldsOfCards: Record<string, string[] | undefined> = {
  customVisit: ['confirmStatus', 'confirmResult'],
  knowledgeBaseReview: ['status'],
}
