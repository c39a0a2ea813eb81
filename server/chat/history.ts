import type { StoredMessage } from '../../src/api/records/chat'
import { formatDate } from '../../src/app/formatting/dates'
import { yieldIfNeeded } from '../../src/app/timing'
import { repairElement } from '../../src/chat/client/repairMessages'
import { TYPES, type MessageElement } from '../../src/chat/client/types'
import { recordedContent } from '../../src/chat/serverCopy'
import type { ChatDatabase, MessageRow } from './database'
import { saveEntry, historyKinds } from './historyEntries'
import { rangeOf, type PageQuery } from '../storage/records'
import { notFound } from './refusals'
import { groupThread, maxSearchedSize, notDeletedBy, threadOf, type Threads } from './threads'

export interface HistoryQuery extends PageQuery {
  toAccount: string
  groupId: string
  msgBody: string
  msgType: number
}

/**
 * The message history. Phones report the messages that they have sent. Entries refer to stored messages, so nobody
 * can report a false message, and recalled messages disappear.
 */
export class History {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
  ) {}

  /** `reference` is the message's id, or its group and `sequence`. */
  addReported(user: string, reference: { ID?: string; groupID?: string; sequence?: number }) {
    const row = reference.ID
      ? this.threads.byId(reference.ID)
      : this.db.get<MessageRow>(
          'select * from chat_message where thread = ? and seq = ?',
          groupThread(reference.groupID ?? ''),
          reference.sequence ?? 0,
        )
    if (row?.sender !== user) throw notFound('消息不存在')
    this.addMessage(row)
  }

  addMessage = (row: MessageRow) => saveEntry(this.db, row)

  /** Newest first. Messages are read while the response is sent, since some are long. `msgType` 0 means all types. */
  page(user: string, { toAccount, groupId, msgBody, msgType, ...query }: HistoryQuery) {
    const { start, size } = rangeOf(query)
    const thread = groupId ? groupThread(groupId) : threadOf(user, TYPES.C2C + toAccount)
    const view = this.threads.readableView(user, thread)
    const matches = `from chat_entry m where m.thread = ? and m.seq > ? and (? = 0 or m.kind in (?, ?))
      and instr(m.words, ?) > 0 and ${notDeletedBy('?')}`
    const values = [
      thread,
      view?.from_seq ?? 0,
      msgType,
      msgType,
      // Texts with links also count as texts.
      msgType === historyKinds.text ? historyKinds.link : msgType,
      msgBody.trim().toLowerCase(),
      user,
    ]
    const { total } = this.db.get<{ total: number }>(`select count(*) as total ${matches}`, ...values)!
    const rows = this.db.all<{ seq: number }>(
      `select m.seq ${matches} order by m.seq desc limit ? offset ?`,
      ...[...values, size, start],
    )
    return { list: this.readMessages(thread, rows), total, isLastPage: start + size >= total }
  }

  private *readMessages(thread: string, rows: { seq: number }[]) {
    const sql = 'select * from chat_message where thread = ? and seq = ?'
    for (const { seq } of rows) yield this.toKeptMessage(this.db.get<MessageRow>(sql, thread, seq)!)
  }

  /**
   * Searches all conversations of a user. Messages with the most matching words come first, then the newest. Other
   * requests can run between batches of 5,000 messages, which take 5 ms.
   */
  async search(user: string, words: string[], count: number) {
    if (!words.length) return []
    const views = this.db.all<{ thread: string; from_seq: number; last_seq: number }>(
      `select v.thread, v.from_seq, t.last_seq from chat_view v join chat_thread t on t.id = v.thread
        where v.user = ? and v.member = 1`,
      user,
    )
    let best: (MessageRow & { found: number })[] = []
    for (const { thread, from_seq, last_seq } of views)
      for (let seq = from_seq; seq < last_seq; seq += 5000) {
        await yieldIfNeeded(5)
        const rows = this.db.all<MessageRow & { found: number }>(
          `select m.*, ${words.map(() => '(instr(e.words, ?) > 0)').join('+')} as found
            from chat_entry e join chat_message m on m.thread = e.thread and m.seq = e.seq
            where e.thread = ? and e.seq > ? and e.seq <= ? and found > 0 and ${notDeletedBy('?')}
              and octet_length(m.payload) <= ${maxSearchedSize} and (m.type <> ? or json_extract(m.payload, '$.description') in ('reply', 'yunPan'))
            order by found desc, m.time desc limit ?`,
          ...[...words, thread, seq, seq + 5000, user, TYPES.CUSTOM, count],
        )
        if (!rows.length) continue
        best = [...best, ...rows]
          .sort((one, other) => other.found - one.found || other.time - one.time)
          .slice(0, count)
      }
    return best
  }

  /** Returns up to 1,000 messages that the user can read, from `from` until before `to` (in ms), after `afterSeq`. */
  messagesBetween(user: string, conversationID: string, from: number, to: number, afterSeq = 0) {
    const thread = threadOf(user, conversationID)
    const view = this.threads.readableView(user, thread)
    return this.threads.selectFitting(
      `where m.thread = ? and m.seq > ? and m.revoked = 0
        and m.time >= ? and m.time < ? and ${notDeletedBy('?')} order by m.seq limit 1000`,
      thread,
      Math.max(view?.from_seq ?? 0, afterSeq),
      from / 1000,
      to / 1000,
      user,
    )
  }

  pageNumberOf(user: string, ID: string, pageSize: number) {
    const { thread, seq } = this.threads.visibleMessage(user, ID)
    const { newer } = this.db.get<{ newer: number }>(
      `select count(*) as newer from chat_entry m where m.thread = ? and m.seq >= ? and ${notDeletedBy('?')}`,
      thread,
      seq,
      user,
    )!
    return Math.max(1, Math.ceil(newer / pageSize))
  }

  /** Adds the messages that earlier versions marked in a column of `chat_message`. */
  migrateOldHistory() {
    if (!this.db.get("select 1 from pragma_table_info('chat_message') where name = 'kept'")) return
    for (const row of this.db.all<MessageRow>('select * from chat_message where kept > 0'))
      this.addMessage(row)
    this.db.run('alter table chat_message drop column kept')
  }

  /** Reindexes the notices among the next 500 history entries. Returns the next position, or nothing at the end. */
  reindexNotices(place: string) {
    const [thread, seq] = place ? (JSON.parse(place) as [string, number]) : ['', 0]
    const rows = this.db.all<MessageRow>(
      `select m.* from chat_entry e join chat_message m on m.thread = e.thread and m.seq = e.seq
        where (e.thread, e.seq) > (?, ?) order by e.thread, e.seq limit 500`,
      thread,
      seq,
    )
    for (const row of rows) if (row.type === TYPES.CUSTOM) this.addMessage(row)
    const last = rows.at(-1)
    return last && JSON.stringify([last.thread, last.seq])
  }

  private toKeptMessage(row: MessageRow): StoredMessage {
    const message = this.threads.toWireMessage(row)
    const { nick, avatar } = message
    const { type, payload } = repairElement(message as MessageElement)
    return {
      id: row.id,
      nickName: nick,
      avatar,
      fromAccount: row.sender,
      createTime: formatDate(row.time * 1000),
      msgBody: JSON.stringify([{ MsgType: type, MsgContent: recordedContent({ type, payload }) }]),
    }
  }
}
