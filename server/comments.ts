import type { CommentItem } from '../src/api/records/comments'
import type { AttachmentItem } from '../src/api/records/common'
import { formatDate } from '../src/app/dates'
import type { Base } from './base'
import { grouped, type People } from './people'
import { Records, type Stored } from './records'
import { domain } from './services'

export interface Comment {
  /** The record that is commented on. */
  businessId: string
  /** The comment at the top of the thread; empty for such a one. */
  threadId: string
  /** Who is answered, when that is not the thread's own author. */
  answered?: string
  content: string
  voucher: AttachmentItem[]
}

/** What people say about the records of every domain. Who may read it, `access` knows. */
export class Comments {
  readonly records
  private readonly people

  constructor({ db, people }: Pick<Base, 'db'> & { people: People }) {
    this.people = people
    this.records = new Records<Comment>(db, 'comment', { fields: ['businessId', 'threadId'] })
  }

  /** The threads about a record, the newest first, each with its replies. */
  on(businessId: string): CommentItem[] {
    const all = this.records.list({ where: { businessId }, oldestFirst: true })
    const userIds = all.flatMap(({ createId, answered }) => (answered ? [createId, answered] : createId))
    const users = this.people.usersById(userIds)
    const threads = grouped(all, ({ threadId }) => threadId)
    const show = (comment: Stored<Comment>): CommentItem => {
      const author = users.get(comment.createId)
      return {
        id: comment.id,
        commentator: comment.createId,
        commentatorCode: author?.userCode ?? '',
        commentatorName: author?.nickName ?? '',
        commentIcon: author?.avatar ?? '',
        commentPost: author?.postName ?? '',
        hasLeft: author?.hasLeft,
        commentTime: formatDate(comment.createdAt),
        answeredName: comment.answered && users.get(comment.answered)?.nickName,
        content: comment.content,
        voucherInfo: comment.voucher.map((file, index) => ({ id: `${comment.id}-${index}`, ...file })),
        commentDetailInfo: (threads.get(comment.id) ?? []).map(show),
      }
    }
    return (threads.get('') ?? []).toReversed().map(show)
  }

  /** Replies count too. */
  count = (businessId: string) => this.records.count({ where: { businessId } })
}

export const commentsOf = domain(services => new Comments(services))
