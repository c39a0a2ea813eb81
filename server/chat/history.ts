import type { KeptMessage } from '../../src/api/records/chat'
import { formatDate } from '../../src/app/formatting/dates'
import { yieldIfNeeded } from '../../src/app/timing'
import { repairElement } from '../../src/chat/client/repairMessages'
import { TYPES, type MessageElement } from '../../src/chat/client/types'
import { recordedContent } from '../../src/chat/serverCopy'
import type { ChatDatabase, MessageRow } from './database'
import { keepEntry, kinds } from './historyEntries'
import { rangeOf, type PageQuery } from '../storage/records'
import { notFound } from './refusals'
import { groupThread, longestSearched, notDeletedBy, threadOf, type Threads } from './threads'

export interface HistoryQuery extends PageQuery {
  toAccount: string
  groupId: string
  msgBody: string
  msgType: number
}

/**
 * The company's record of what the app reported as sent. It refers to the messages themselves: nobody can
 * report what was never said, and what was recalled is gone from it.
 */
export class History {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
  ) {}

  /** A message is named by its id, or by its place in a group. */
  keep(user: string, place: { ID?: string; groupID?: string; sequence?: number }) {
    const row = place.ID
      ? this.threads.byId(place.ID)
      : this.db.get<MessageRow>(
          'select * from chat_message where thread = ? and seq = ?',
          groupThread(place.groupID ?? ''),
          place.sequence ?? 0,
        )
    if (row?.sender !== user) throw notFound('消息不存在')
    this.addMessage(row)
  }

  addMessage = (row: MessageRow) => keepEntry(this.db, row)

  /** The newest first, each read when it is taken: some are long. Without a `msgType` it is all of them. */
  page(user: string, { toAccount, groupId, msgBody, msgType, ...query }: HistoryQuery) {
    const { start, size } = rangeOf(query)
    const thread = groupId ? groupThread(groupId) : threadOf(user, TYPES.C2C + toAccount)
    const view = this.threads.readableView(user, thread)
    const wanted = `from chat_entry m where m.thread = ? and m.seq > ? and (? = 0 or m.kind in (?, ?))
      and instr(m.words, ?) > 0 and ${notDeletedBy('?')}`
    const values = [
      thread,
      view?.from_seq ?? 0,
      msgType,
      msgType,
      // A text with a link is a text all the same.
      msgType === kinds.text ? kinds.link : msgType,
      msgBody.trim().toLowerCase(),
      user,
    ]
    const { total } = this.db.get<{ total: number }>(`select count(*) as total ${wanted}`, ...values)!
    const places = this.db.all<{ seq: number }>(
      `select m.seq ${wanted} order by m.seq desc limit ? offset ?`,
      ...[...values, size, start],
    )
    return { list: this.kept(thread, places), total, isLastPage: start + size >= total }
  }

  private *kept(thread: string, places: { seq: number }[]) {
    const sql = 'select * from chat_message where thread = ? and seq = ?'
    for (const { seq } of places) yield this.keptMessage(this.db.get<MessageRow>(sql, thread, seq)!)
  }

  /**
   * What was said in all the user's conversations, with most of the words first, then the newest. It reads 5,000
   * messages at a time, which takes 5 ms: other requests get their turn in between.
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
              and octet_length(m.payload) <= ${longestSearched} and (m.type <> ? or json_extract(m.payload, '$.description') in ('reply', 'yunPan'))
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

  /**
   * What a user can read of a conversation now, from one moment (in milliseconds) until before another: the next
   * behind a place in it, a thousand at the most.
   */
  messagesBetween(user: string, conversationID: string, from: number, to: number, after = 0) {
    const thread = threadOf(user, conversationID)
    const view = this.threads.readableView(user, thread)
    return this.threads.some(
      `where m.thread = ? and m.seq > ? and m.revoked = 0
        and m.time >= ? and m.time < ? and ${notDeletedBy('?')} order by m.seq limit 1000`,
      thread,
      Math.max(view?.from_seq ?? 0, after),
      from / 1000,
      to / 1000,
      user,
    )
  }

  /** How many pages reach back to this message. */
  pagesTo(user: string, ID: string, pageSize: number) {
    const { thread, seq } = this.threads.visibleMessage(user, ID)
    const { newer } = this.db.get<{ newer: number }>(
      `select count(*) as newer from chat_entry m where m.thread = ? and m.seq >= ? and ${notDeletedBy('?')}`,
      thread,
      seq,
      user,
    )!
    return Math.max(1, Math.ceil(newer / pageSize))
  }

  /** Databases of earlier versions noted in the messages which of them belong to the history. */
  takeOver() {
    if (!this.db.get("select 1 from pragma_table_info('chat_message') where name = 'kept'")) return
    for (const row of this.db.all<MessageRow>('select * from chat_message where kept > 0'))
      this.addMessage(row)
    this.db.run('alter table chat_message drop column kept')
  }

  /** Reads the notices among the next 500 entries anew. Yields where to go on, or nothing at the end. */
  renewNotices(place: string) {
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

  private keptMessage(row: MessageRow): KeptMessage {
    const message = this.threads.wire(row)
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
