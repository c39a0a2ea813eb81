import type { CommentItem } from '../src/api/records/comments'
import type { AttachmentItem } from '../src/api/records/common'
import type { SessionUser } from '../src/api/records/session'
import { formatDate } from '../src/app/dates'
import { breathe } from '../src/app/timing'
import { savedAlready } from './answers'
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

/** Gets the id of the record that is commented on, and the `userId` of whoever has heard of it already. */
type CommentHandler = (businessId: string, writer: SessionUser, answered?: string) => void

/** What people say about the records of every domain. Who may read it, `access` knows. */
class Comments {
  readonly records
  private readonly handlers: CommentHandler[] = []

  constructor(private readonly services: Services) {
    const { db, access } = services
    this.records = new Records<Comment>(db, 'comment', { fields: ['businessId', 'threadId'] })
    access.add('comment', {
      find: id => this.records.get(id),
      read: ({ businessId }, user) => access.canReadComments(businessId, user),
      change: ({ createId }, { userId }) => createId === userId,
    })
  }

  /** Calls back for each new comment: the domain tells whom it concerns. */
  onNew(handler: CommentHandler) {
    this.handlers.push(handler)
  }

  add(writer: SessionUser, comment: Comment) {
    const { userId, companyId } = writer
    const { id } = this.records.insert(comment, {
      company: companyId,
      owner: userId,
      at: this.services.now(),
    })
    const answered = this.tellAnswered(writer, comment)
    for (const handle of this.handlers) handle(comment.businessId, writer, answered)
    return id
  }

  /** It comes again with another text, since the answer got lost: whoever is answered reads that one too. */
  addAgain(writer: SessionUser, id: string, comment: Comment) {
    const isAnswered = this.records.count({ where: { threadId: id } })
    if (isAnswered || !this.records.change(id, comment)) throw savedAlready()
    this.tellAnswered(writer, comment)
  }

  private tellAnswered({ userId }: SessionUser, comment: Comment) {
    const { people, access, chat } = this.services
    const { businessId, threadId, content, voucher } = comment
    const answered = comment.answered ?? this.records.get(threadId)?.createId ?? access.authorOf(businessId)
    const reader = answered && answered !== userId && people.user(answered)
    if (!reader || !access.canReadComments(businessId, reader)) return
    const files = voucher.map(({ name }) => `[文件] ${name}`).join('、')
    const data = { replyText: content || files, remark: access.nameOf(businessId) }
    chat.notify({ to: answered, from: userId, description: 'commentReply', data })
    return answered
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
    const users = this.services.people.usersById([createId, answered])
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
