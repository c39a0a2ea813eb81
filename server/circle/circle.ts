import type { CirclePost } from '../../src/api/records/circle'
import type { Viewer } from '../../src/api/records/knowledge'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { partsOfCode } from '../../src/app/organization'
import { Refused } from '../answers'
import { commentsOf } from '../comments'
import { Records, type PageQuery, type Stored } from '../records'
import { domain, type Services } from '../services'
import type { PostForm } from './requests'

interface Post {
  content: string
  /** Stored paths of the pictures and videos, joined by ",". */
  accessory: string
  /** Who reads it: 1 everybody, 2 the author's colleagues, 3 their chat friends, 4 the `readers`, 5 nobody else. */
  scope: number
  authorCompany: string
  /** The `userId` of each, joined by ",": there can be thousands. */
  readers: string
}

/** What people do with a post, each of them once. */
type Deed = 'like' | 'collect' | 'view'

/** Viewers and others that an answer names. */
const mostPeople = 100

/** The circle is one for all companies: its posts lie in none of them, so that they come in the order of time. */
const everywhere = { company: '' }

/** Posts for people inside and outside of the company. Whoever asks is the first argument. */
export class Circle {
  readonly posts
  private readonly deeds
  private readonly comments

  constructor(private readonly services: Services) {
    const { db, access, people, agenda } = services
    this.posts = new Records<Post>(db, 'circle-post', {
      fields: ['scope', 'authorCompany'],
      people: ({ readers }) =>
        readers.split(',').flatMap(person => (person ? [{ person, role: 'reader' }] : [])),
      long: ['content', 'readers'],
    })
    this.deeds = new Records<{ subject: string; seconds: number }>(db, 'circle-deed', { fields: ['subject'] })
    this.comments = commentsOf(services)

    const isAuthor = ({ createId }: Stored<Post>, { userId }: SessionUser) => createId === userId
    access.add('circlePost', {
      find: id => this.posts.get(id),
      read: ({ id }, user) => this.posts.count({ where: { id }, any: this.readable(user) }) > 0,
      change: isAuthor,
      readComments: isAuthor,
    })
    // Nobody is left to answer those who write to the author.
    people.onLeave(leaver => agenda.forEach('circle post of leaver', this.posts.ids({ owner: leaver })))
    agenda.on('circle post of leaver', id => void this.posts.remove(id))
  }

  private readable({ userId, userCode, companyId }: SessionUser) {
    const { people, chat } = this.services
    const friends = chat.friends.codes(userCode).map(code => partsOfCode(code).userId)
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
    const { list, total } = this.posts.page(page, { ...everywhere, owner: userId, any: this.readable(me) })
    return { list: this.show(me, list), total }
  }

  /** Opening a post counts as a view, and more seconds of it add up. */
  open(me: SessionUser, id: string, seconds = 0) {
    const post = this.find(me, id)
    this.note(me, 'view', id, seconds)
    return this.show(me, [post])[0]
  }

  add(me: SessionUser, { userIdList, scope, ...post }: PostForm) {
    const chosen = scope === 4 ? this.services.people.withCodes(userIdList) : []
    const readers = chosen.map(({ userId }) => userId).join()
    const record = { ...post, scope, readers, authorCompany: me.companyId }
    return this.posts.insert(record, { ...everywhere, owner: me.userId, at: this.services.now() }).id
  }

  remove(me: SessionUser, id: string) {
    if (this.find(me, id).createId !== me.userId) throw new Refused('只能删除自己的动态')
    return this.posts.remove(id)
  }

  /** Sets or takes back what someone does with a post. Yields how many do so. */
  mark(me: SessionUser, deed: Deed, id: string, isDone: boolean) {
    this.find(me, id)
    if (isDone) this.note(me, deed, id)
    else this.deeds.remove(deedId(me, deed, id))
    return this.count(deed, id)
  }

  private note(me: SessionUser, deed: Deed, id: string, seconds = 0) {
    const ownId = deedId(me, deed, id)
    const known = this.deeds.get(ownId)
    if (known) return seconds && this.deeds.change(ownId, { seconds: known.seconds + seconds })
    const about = { ...everywhere, owner: me.userId, at: this.services.now() }
    this.deeds.insert({ subject: subjectOf(deed, id), seconds }, about, ownId)
  }

  private count = (deed: Deed, id: string) =>
    this.deeds.count({ ...everywhere, where: { subject: subjectOf(deed, id) } })

  /** Who did so last. */
  peopleOf(me: SessionUser, deed: Deed, id: string) {
    this.find(me, id)
    return this.latest(deed, id)
  }

  private latest(deed: Deed, id: string): Viewer[] {
    const where = { subject: subjectOf(deed, id) }
    const { list } = this.deeds.page({ pageSize: mostPeople }, { ...everywhere, where })
    const users = new Map(
      this.services.people.users(list.map(({ createId }) => createId)).map(user => [user.userId, user]),
    )
    return list.map(({ createId, createdAt, seconds }) => {
      const { nickName, avatar } = users.get(createId)!
      const when = deed === 'view' ? { viewTime: seconds } : { [`${deed}Time`]: formatDate(createdAt) }
      return { userId: createId, userName: nickName, avatar, ...when }
    })
  }

  private show(me: SessionUser, posts: Stored<Post>[]): CirclePost[] {
    const authors = new Map(
      this.services.people.users(posts.map(({ createId }) => createId)).map(user => [user.userId, user]),
    )
    const isDone = (deed: Deed, id: string) => (this.deeds.get(deedId(me, deed, id)) ? '1' : '')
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
        likeId: isDone('like', id),
        likeCount: this.count('like', id),
        repositoryCollectId: isDone('collect', id),
        collects: this.count('collect', id),
        commentCount: createId === me.userId ? this.comments.count(id) : 0,
        viewCount: this.count('view', id),
        trepositoryViewBo: this.latest('view', id),
      }
    })
  }
}

const subjectOf = (deed: Deed, postId: string) => `${deed} ${postId}`
/** Nobody does the same twice. */
const deedId = ({ userId }: SessionUser, deed: Deed, postId: string) => `${subjectOf(deed, postId)} ${userId}`

export const circleOf = domain(services => new Circle(services))
