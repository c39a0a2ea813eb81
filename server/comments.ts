import type { CommentItem } from '../src/api/records/comments'
import type { AttachmentItem } from '../src/api/records/common'
import type { SessionUser } from '../src/api/records/session'
import { formatDate } from '../src/app/formatting/dates'
import { yieldIfNeeded } from '../src/app/timing'
import { savedAlready } from './http/responses'
import { groupBy } from './people'
import { Records, type Stored } from './storage/records'
import { defineDomain, type Services } from './services'

export interface Comment {
  /** Id of the record that is commented on. */
  businessId: string
  /** Id of the first comment in the thread. Empty for the first comment itself. */
  threadId: string
  /** The `userId` of the person who is answered. Only set for answers to replies. */
  answered?: string
  content: string
  voucher: AttachmentItem[]
}

/** Called with each new comment. The person with `answeredId` has already been notified. */
type CommentHandler = (businessId: string, writer: SessionUser, answeredId?: string) => void

/** Comments on the records of all domains. `Access` decides who may read them. */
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

  /** Adds a handler, with which a domain notifies the people of its records. */
  onNew(handler: CommentHandler) {
    this.handlers.push(handler)
  }

  add(writer: SessionUser, comment: Comment) {
    const { userId, companyId } = writer
    const { id } = this.records.insert(comment, {
      companyId,
      ownerId: userId,
      createdAt: this.services.now(),
    })
    const answeredId = this.notifyAnswered(writer, comment)
    for (const handle of this.handlers) handle(comment.businessId, writer, answeredId)
    return id
  }

  /**
   * Replaces a comment that was edited and submitted again after a lost response. The person who is answered is
   * notified again, since the text is new.
   */
  resubmit(writer: SessionUser, id: string, comment: Comment) {
    const hasReplies = this.records.count({ where: { threadId: id } })
    if (hasReplies || !this.records.change(id, comment)) throw savedAlready()
    this.notifyAnswered(writer, comment)
  }

  private notifyAnswered({ userId }: SessionUser, comment: Comment) {
    const { people, access, chat } = this.services
    const { businessId, threadId, content, voucher } = comment
    const answeredId =
      comment.answered ?? this.records.get(threadId)?.createId ?? access.authorIdOf(businessId)
    const answeredUser = answeredId && answeredId !== userId && people.user(answeredId)
    if (!answeredUser || !access.canReadComments(businessId, answeredUser)) return
    const fileNames = voucher.map(({ name }) => `[文件] ${name}`).join('、')
    const data = { replyText: content || fileNames, remark: access.nameOf(businessId) }
    chat.notify({ to: answeredId, from: userId, description: 'commentReply', data })
    return answeredId
  }

  /** Yields the JSON of a record's threads with their replies, newest thread first. */
  async *streamThreads(businessId: string) {
    const comments = this.records.pluck(['threadId'], { where: { businessId }, isOldestFirst: true })
    const commentsByThread = groupBy(comments, ({ threadId }) => threadId)
    yield* this.streamComments(commentsByThread.get('')?.toReversed(), commentsByThread)
  }

  /** Reads comments one by one, so that other requests run in between: sixty with hundreds of photos each took 2 s. */
  private async *streamComments(
    comments: { id: string }[] = [],
    commentsByThread: ReadonlyMap<string, { id: string }[]>,
  ): AsyncGenerator<string> {
    let separator = '['
    for (const { id } of comments) {
      await yieldIfNeeded()
      const [comment] = this.records.getMany([id])
      // The comment may have been removed in the meantime.
      if (!comment) continue
      yield `${separator}${JSON.stringify(this.toCommentItem(comment)).slice(0, -1)},"commentDetailInfo":`
      yield* this.streamComments(commentsByThread.get(id), commentsByThread)
      yield '}'
      separator = ','
    }
    yield separator === '[' ? '[]' : ']'
  }

  private toCommentItem({
    id,
    createId,
    createdAt,
    answered: answeredId = '',
    content,
    voucher,
  }: Stored<Comment>): Omit<CommentItem, 'commentDetailInfo'> {
    const users = this.services.people.usersById([createId, answeredId])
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
      answeredName: users.get(answeredId)?.nickName,
      content,
      voucherInfo: voucher.map((file, index) => ({ id: `${id}-${index}`, ...file })),
    }
  }

  /** Counts replies too. */
  count = (businessId: string) => this.records.count({ where: { businessId } })
}

export const commentsOf = defineDomain(services => new Comments(services))
