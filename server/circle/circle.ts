import type { CirclePost } from '../../src/api/records/circle'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { parseUserCode } from '../../src/app/people/organization'
import { Refused, savedAlready } from '../http/responses'
import { commentsOf } from '../comments'
import { Marks } from '../marks'
import { Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import type { PostForm } from './requests'

interface Post {
  content: string
  /** Paths of the stored pictures and videos, joined by ",". */
  accessory: string
  /** Readers: 1 everybody, 2 colleagues of the author, 3 chat friends, 4 `readers`, 5 only the author. */
  scope: number
  authorCompany: string
  /** `userId`s, joined by ",": there can be thousands, and lists shorten long texts, but load whole arrays. */
  readers: string
}

/** Posts are stored without a company, so that lists can mix those of all companies. */
const noCompany = { companyId: '' }

/** Posts for people in and outside of the company. */
class Circle {
  readonly posts
  private readonly likes
  private readonly collections
  private readonly views
  private readonly comments

  constructor(private readonly services: Services) {
    const { db, access, people, jobQueue } = services
    this.posts = new Records<Post>(db, 'circle-post', {
      fields: ['scope', 'authorCompany'],
      people: ({ readers }) => readers.split(',').map(person => ({ person, role: '' })),
      shortenedFields: ['content', 'readers'],
      isUnlimited: true,
    })
    this.likes = new Marks(services, 'circle-like')
    this.collections = new Marks(services, 'circle-collection')
    this.views = new Marks(services, 'circle-view')
    this.comments = commentsOf(services)

    const isAuthor = ({ createId }: Stored<Post>, { userId }: SessionUser) => createId === userId
    access.add('circlePost', {
      find: id => this.posts.get(id),
      read: ({ id }, user) => this.posts.count({ where: { id }, any: this.readable(user) }) > 0,
      change: isAuthor,
      readComments: isAuthor,
    })
    // Posts of leavers are deleted, since nobody would answer the comments on them.
    people.onLeave(leaver =>
      jobQueue.enqueueAll('circle post of leaver', this.posts.ids({ ownerId: leaver })),
    )
    jobQueue.on('circle post of leaver', id => this.delete(id))
  }

  private readable({ userId, userCode, companyId }: SessionUser) {
    const { people, chat } = this.services
    const friends = chat.friends.userCodes(userCode).map(code => parseUserCode(code).userId)
    return [
      { scope: 1 },
      { createId: userId },
      ...(people.isColleague(userId, companyId) ? [{ scope: 2, authorCompany: companyId }] : []),
      { scope: 3, createId: friends },
      { scope: 4, id: this.posts.ids({ people: { person: userId } }) },
    ]
  }

  private find(me: SessionUser, id: string) {
    const post = this.posts.get(id)
    if (!post || !this.services.access.canRead(id, me)) throw new Refused('该动态已删除或您无权查看')
    return post
  }

  list(me: SessionUser, { userId, ...page }: PageQuery & { userId?: string }) {
    const { list, total } = this.posts.page(page, { ...noCompany, ownerId: userId, any: this.readable(me) })
    return { list: this.show(me, list), total }
  }

  /**
   * Returns a post, and counts the view if the user isn't the author. `seconds` is the reading time since the last
   * call.
   */
  open(me: SessionUser, id: string, seconds = 0) {
    const post = this.find(me, id)
    if (post.createId !== me.userId) this.views.add(id, me.userId, seconds)
    return this.show(me, [post])[0]
  }

  add(me: SessionUser, { userIdList, scope, ...post }: PostForm) {
    const readers = scope === 4 ? userIdList.map(code => parseUserCode(code).userId).join() : ''
    const record = { ...post, scope, readers, authorCompany: me.companyId }
    return this.posts.insert(record, { ...noCompany, ownerId: me.userId, createdAt: this.services.now() }).id
  }

  /** Replaces the post of an earlier submit, unless it has comments. */
  resubmit(me: SessionUser, id: string, post: PostForm) {
    if (!this.posts.get(id) || this.comments.count(id)) throw savedAlready()
    this.remove(me, id)
    return this.add(me, post)
  }

  remove(me: SessionUser, id: string) {
    if (this.find(me, id).createId !== me.userId) throw new Refused('只能删除自己的动态')
    this.delete(id)
  }

  private delete(id: string) {
    this.posts.remove(id)
    for (const marks of [this.likes, this.collections, this.views]) marks.removeAll(id)
  }

  mark = (me: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].add(this.find(me, id).id, me.userId)

  unmark = (me: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].remove(this.find(me, id).id, me.userId)

  markedBy = (me: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].viewers(this.find(me, id).id, marks === 'likes' ? 'likeTime' : 'collectTime')

  private show(me: SessionUser, posts: Stored<Post>[]): CirclePost[] {
    const ids = posts.map(({ id }) => id)
    const [liked, collected] = [this.likes, this.collections].map(marks => marks.filterMarked(ids, me.userId))
    const authors = this.services.people.usersById(posts.map(({ createId }) => createId))
    return posts.map(({ id, createId, createdAt, content, accessory, scope }) => {
      const { userCode, nickName, postName = '', avatar, company } = authors.get(createId)!
      return {
        repositoryId: id,
        sender: createId,
        userCode,
        createBy: nickName,
        postName,
        avatar,
        companyName: company!.companyName,
        createTime: formatDate(createdAt),
        content,
        accessory,
        scope,
        likeId: liked.has(id) ? '1' : '',
        likeCount: this.likes.count(id),
        repositoryCollectId: collected.has(id) ? '1' : '',
        collects: this.collections.count(id),
        commentCount: createId === me.userId ? this.comments.count(id) : 0,
        viewCount: this.views.count(id),
        trepositoryViewBo: this.views.viewers(id, undefined, posts.length),
      }
    })
  }
}

export const circleOf = defineDomain(services => new Circle(services))
