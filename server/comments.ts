import type { CommentItem } from '../src/api/records/comments'
import type { AttachmentItem } from '../src/api/records/common'
import { formatDate } from '../src/app/dates'
import { breathe } from '../src/app/timing'
import { grouped } from './people'
import { Records, type Stored } from './records'
import { domain, type Services } from './services'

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
class Comments {
  readonly records
  private readonly people

  constructor({ db, people, access }: Services) {
    this.people = people
    this.records = new Records<Comment>(db, 'comment', { fields: ['businessId', 'threadId'] })
    access.add('comment', {
      find: id => this.records.get(id),
      read: ({ businessId }, user) => access.canReadComments(businessId, user),
      change: ({ createId }, { userId }) => createId === userId,
    })
  }

  /** The threads about a record, the newest first, each with its replies, as JSON. */
  async *on(businessId: string) {
    const all = this.records.brief(['threadId'], { where: { businessId }, oldestFirst: true })
    const threads = grouped(all, ({ threadId }) => threadId)
    yield* this.listed(threads.get('')?.toReversed(), threads)
  }

  /** One by one: sixty with hundreds of photos each took 2 s. */
  private async *listed(
    comments: { id: string }[] = [],
    threads: ReadonlyMap<string, { id: string }[]>,
  ): AsyncGenerator<string> {
    let mark = '['
    for (const { id } of comments) {
      await breathe()
      const [comment] = this.records.named([id])
      // It may have been removed meanwhile.
      if (!comment) continue
      yield `${mark}${JSON.stringify(this.shown(comment)).slice(0, -1)},"commentDetailInfo":`
      yield* this.listed(threads.get(id), threads)
      yield '}'
      mark = ','
    }
    yield mark === '[' ? '[]' : ']'
  }

  private shown({
    id,
    createId,
    createdAt,
    answered = '',
    content,
    voucher,
  }: Stored<Comment>): Omit<CommentItem, 'commentDetailInfo'> {
    const users = this.people.usersById([createId, answered])
    const author = users.get(createId)
    return {
      id,
      commentator: createId,
      commentatorCode: author?.userCode ?? '',
      commentatorName: author?.nickName ?? '',
      commentIcon: author?.avatar ?? '',
      commentPost: author?.postName ?? '',
      hasLeft: author?.hasLeft,
      commentTime: formatDate(createdAt),
      answeredName: users.get(answered)?.nickName,
      content,
      voucherInfo: voucher.map((file, index) => ({ id: `${id}-${index}`, ...file })),
    }
  }

  /** Replies count too. */
  count = (businessId: string) => this.records.count({ where: { businessId } })
}

export const commentsOf = domain(services => new Comments(services))
