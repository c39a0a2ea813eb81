import type { KeptMessage } from '../../src/api/records/chat'
import { formatDate } from '../../src/app/dates'
import { TYPES, type CustomMessagePayload } from '../../src/chat/client/types'
import { recordedContent } from '../../src/chat/serverCopy'
import type { ChatDatabase, MessageRow } from './database'
import { notFound } from './refusals'
import { groupThread, threadOf, type Threads } from './threads'

/** The tabs of the history page; 8 is what only the tab of all messages shows. */
const kinds = { text: 1, media: 2, file: 3, link: 4, workOrder: 5, approval: 6, other: 8 }

const kindOfCard: Record<string, number> = {
  textLink: kinds.link,
  articleShare: kinds.link,
  workOrder: kinds.workOrder,
  agencyJob_remind: kinds.workOrder,
  target_remind: kinds.workOrder,
  approval: kinds.approval,
}

const media = /"filePath":"[^"]+\.(jpe?g|png|gif|webp|bmp|svg|heic|mp4|mov|m4v|webm|avi)"/i

function kindOf({ type, payload }: MessageRow) {
  if (type === TYPES.TEXT) return kinds.text
  if (type !== TYPES.CUSTOM) return kinds.other
  const { description, data } = JSON.parse(payload) as CustomMessagePayload
  if (description === 'yunPan') return media.test(data) ? kinds.media : kinds.file
  return kindOfCard[description] ?? kinds.other
}

export interface HistoryQuery {
  toAccount: string
  groupId: string
  msgBody: string
  msgType: number
  pageNum: number
  pageSize: number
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
    this.keepRow(row)
  }

  keepRow(row: MessageRow) {
    this.db.update('chat_message', { kept: kindOf(row) }, { thread: row.thread, seq: row.seq })
  }

  /** The newest first. */
  page(user: string, { toAccount, groupId, msgBody, msgType, pageNum, pageSize }: HistoryQuery) {
    const thread = groupId ? groupThread(groupId) : threadOf(user, TYPES.C2C + toAccount)
    const view = this.threads.readableView(user, thread)
    const wanted = `from chat_message where thread = ? and seq > ? and kept ${msgType ? '= ?' : '> ?'}
      and revoked = 0 and instr(lower(coalesce(payload ->> 'text', payload ->> 'data', '')), lower(?)) > 0`
    const values = [thread, view?.from_seq ?? 0, msgType, msgBody]
    const { total } = this.db.get<{ total: number }>(`select count(*) as total ${wanted}`, ...values)!
    const rows = this.db.all<MessageRow>(
      `select * ${wanted} order by seq desc limit ? offset ?`,
      ...values,
      pageSize,
      (pageNum - 1) * pageSize,
    )
    return { list: rows.map(row => this.keptMessage(row)), total, isLastPage: pageNum * pageSize >= total }
  }

  /** How many pages reach back to this message. */
  pagesTo(user: string, ID: string, pageSize: number) {
    const { thread, seq } = this.threads.visibleMessage(user, ID)
    const { newer } = this.db.get<{ newer: number }>(
      'select count(*) as newer from chat_message where thread = ? and seq >= ? and kept > 0 and revoked = 0',
      thread,
      seq,
    )!
    return Math.max(1, Math.ceil(newer / pageSize))
  }

  private keptMessage(row: MessageRow): KeptMessage {
    const { nick, avatar, type, payload } = this.threads.wire(row)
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
