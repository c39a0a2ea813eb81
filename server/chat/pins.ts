import type { TopMsgRecord } from '../../src/api/records/chat'
import type { SessionUser } from '../../src/api/records/session'
import { newId, rangeOf, type PageQuery } from '../storage/records'
import type { ChatDatabase } from './database'
import { notAllowed, notFound } from './refusals'
import { groupThread, type Threads } from './threads'

interface PinRow {
  id: string
  thread: string
  seq: number
  /** Id of the person who may unpin the message. */
  user_id: string
  name: string
  message: string
}

const columns = 'p.*, m.id as message'
/** Pins whose message the user can read and nobody has recalled. */
const visiblePins = `from chat_pin p join chat_message m on m.thread = p.thread and m.seq = p.seq
  join chat_view v on v.thread = p.thread and v.user = ? and v.member = 1
  where p.thread = ? and m.revoked = 0 and m.seq > v.from_seq`

/** Messages that are pinned for all members of a group. */
export class Pins {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
    private readonly now: () => number,
  ) {}

  add({ userCode, userId, nickName }: SessionUser, groupID: string, messageID: string) {
    const thread = groupThread(groupID)
    const row = this.threads.visibleMessage(userCode, messageID)
    if (row.thread !== thread) throw notFound('消息不存在')
    if (row.revoked) throw notAllowed('消息已撤回')
    const pin = { id: newId(), thread, seq: row.seq, user_id: userId, name: nickName, time: this.now() }
    this.db.atomic(() => {
      if (this.db.get('select 1 from chat_pin where thread = ? and seq = ?', thread, row.seq))
        throw notAllowed('该消息已经置顶')
      this.db.insert('chat_pin', pin)
    })
  }

  /** Returns the user's own pins, and those of others until the user confirms them. */
  unread({ userCode, userId }: SessionUser, groupID: string) {
    const rows = this.db.all<PinRow>(
      `select ${columns} ${visiblePins} and (p.user_id = ? or not exists
        (select 1 from chat_pin_read r where r.pin = p.id and r.user_id = ?)) order by p.time desc, p.id desc`,
      userCode,
      groupThread(groupID),
      userId,
      userId,
    )
    return this.toRecords(rows, userId)
  }

  page({ userCode, userId }: SessionUser, groupID: string, query: PageQuery) {
    const { start, size } = rangeOf(query)
    const thread = groupThread(groupID)
    const { total } = this.db.get<{ total: number }>(
      `select count(*) as total ${visiblePins}`,
      userCode,
      thread,
    )!
    const rows = this.db.all<PinRow>(
      `select ${columns} ${visiblePins} order by p.time desc, p.id desc limit ? offset ?`,
      userCode,
      thread,
      size,
      start,
    )
    return { list: this.toRecords(rows, userId), total }
  }

  /** Reads messages while the response is sent, since some are long. */
  private *toRecords(rows: PinRow[], reader: string) {
    for (const row of rows) yield this.toRecord(row, reader)
  }

  confirm(user: SessionUser, id: string) {
    const { user_id } = this.requireVisible(user, id)
    if (user_id === user.userId) return
    const { userId, nickName } = user
    this.db.insert('chat_pin_read', { pin: id, user_id: userId, name: nickName, time: this.now() }, 'ignore')
  }

  remove(user: SessionUser, id: string) {
    if (this.requireVisible(user, id).user_id !== user.userId) throw notAllowed('只能取消自己置顶的消息')
    this.db.atomic(() => {
      this.db.remove('chat_pin_read', { pin: id })
      this.db.remove('chat_pin', { id })
    })
  }

  private requireVisible({ userCode }: SessionUser, id: string) {
    const pin = this.db.get<Omit<PinRow, 'message'>>('select * from chat_pin where id = ?', id)
    if (!pin || !this.threads.isVisible(userCode, pin)) throw notFound('置顶消息不存在')
    return pin
  }

  private readersOf = (pin: string) =>
    this.db
      .all<{ name: string }>('select name from chat_pin_read where pin = ? order by time', pin)
      .map(({ name }) => name)

  /** Contains the current version of the message. Only the person who may unpin it sees who has confirmed it. */
  private toRecord({ id, message, user_id, name }: PinRow, reader: string): TopMsgRecord {
    return {
      id,
      content: JSON.stringify(this.threads.toWireMessage(this.threads.byId(message)!)),
      createId: user_id,
      createBy: name,
      status: 1,
      nickNameList: user_id === reader ? this.readersOf(id) : [],
    }
  }
}
