import { createHash } from 'node:crypto'
import { html } from 'hono/html'
import type { AttachmentItem } from '../../src/api/records/common'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { Refused } from '../answers'
import { auditPeople, type Audit } from '../audit'
import { commentsOf } from '../comments'
import { Marks } from '../marks'
import { remembering } from '../people'
import { Records, type Filter, type Involvement, type PageQuery, type Stored } from '../records'
import { textOfHtml } from '../search'
import { domain, type Services } from '../services'
import { kinds, type ArticleKind } from './kinds'
import type { ArticlesQuery } from './requests'
import { spaceRecords } from './spaces'
import { ArticleTypes } from './types'

/** Lists of people and the like are texts, joined by ",": pages of a list leave them out. */
export interface Article {
  kind: ArticleKind
  /** Of a space's article. */
  spaceId: string
  title: string
  content: string
  /** Its first words, for lists. */
  beginning: string
  /** "1" a text, else a sheet, which phones don't show. */
  ctype: string
  tab: string
  isVideo: boolean
  video: string
  videoLink: string
  surfacePlot: string
  accessory: string
  typeId: string
  typeName: string
  /** Of an article 1 the company, 2 `readers`, 3 the author, 4 `departments`. Of a class 1 all, 2 and 3 `readers`. */
  scope: number
  /** 0 draft, 1 waits for the audit, 2 on the shelf, 3 off it, 5 rejected. */
  status: 0 | 1 | 2 | 3 | 5
  /** People, or companies. */
  readers: string
  departments: string
  /** Whose people find it on the shelf: companies, departments. Nobody belongs to two of them. */
  places: string
  mustRead: string
  mustComment: string
  audit: Audit
  /** When it came to the shelf first. Until then, its last save. */
  time: number
  hasBeenPublished: boolean
}

/** An earlier text of an article. */
interface Revision extends Pick<Article, 'title' | 'accessory' | 'ctype' | 'typeName' | 'time' | 'content'> {
  articleId: string
  /** 0 a draft, 1 put forward, 2 published. */
  status: 0 | 1 | 2
  /** Tells whether it was written for the same people as another one. */
  audience: string
}

interface Auditors {
  auditors: string[]
}

/** Sharing in the company and outside; preview, download and print of attached files. */
const everyRight = 0b11111
const rightsToFiles = 0b1100

export const everybody = 'everybody'
export const listed = (text: string) => text.split(',').filter(Boolean)

/** By which entries of `people` an article on the shelf is found. */
const findersOf = ({ places, createId, readers }: Stored<Article>) =>
  places ? listed(places) : [...new Set([createId, ...listed(readers)])]

export const audienceKey = ({ places, readers }: Pick<Article, 'places' | 'readers'>) =>
  createHash('sha256').update(`${places} ${readers}`).digest('base64url')

/** Whoever has its link may read it, also from outside of the company. */
const isPublic = ({ kind, scope, status }: Article) => kind === 'article' && scope === 1 && status === 2

/** A space's drafts stand in its list, for their author. */
const drafterIn = (spaceId: string, userId: string) => `${spaceId} ${userId}`

function peopleOf(article: Stored<Article>): Involvement[] {
  const { kind, status, scope, createId, spaceId, audit } = article
  const own = kind === 'class' ? 'own class' : 'own article'
  if (status === 0 && kind === 'space article') return [{ person: drafterIn(spaceId, createId), role: kind }]
  return [
    { person: createId, role: own, state: status },
    ...auditPeople(audit),
    ...(status === 2 ? findersOf(article).map(person => ({ person, role: kind, state: scope })) : []),
  ]
}

/** Characters of revisions in one answer: hundreds of long ones would hold up the server. */
const mostHistory = 2_000_000
const titlesProposed = 10

const escaped = (text: string) => html`${text}`.toString()

/** What a company and its people write for others to read. Whoever asks is the first argument. */
export class Articles {
  readonly records
  readonly revisions
  /** Who has heard that an article is there, by its id. */
  readonly told
  readonly auditors
  readonly spaces
  readonly types
  readonly likes
  readonly collections
  readonly reads
  readonly follows
  private readonly comments
  private readonly unreadCounts = new Map<string, { state: string; count: number }>()

  constructor(private readonly services: Services) {
    const { db, access, search } = services
    this.records = new Records<Article>(db, 'article', {
      fields: ['kind', 'status', 'title', 'typeId', 'scope', 'isVideo'],
      people: peopleOf,
      place: ({ time }) => time,
      texts: ({ title, content }) => [title, textOfHtml(content)],
      long: ['content', 'readers', 'departments', 'places', 'mustRead', 'mustComment'],
    })
    this.revisions = new Records<Revision>(db, 'article-revision', {
      fields: ['articleId', 'status', 'audience'],
      orders: [['articleId', {}]],
    })
    this.told = new Records<{ userIds: string }>(db, 'article-notices')
    this.auditors = new Records<Auditors>(db, 'article-auditors')
    this.spaces = spaceRecords(services)
    this.types = new ArticleTypes(services)
    this.likes = new Marks(services, 'article-like')
    this.collections = new Marks(services, 'article-collection')
    this.reads = new Marks(services, 'article-reading')
    this.follows = new Marks(services, 'expert-following')
    this.comments = commentsOf(services)
    access.add('article', {
      find: id => this.records.get(id),
      read: (article, user) => isPublic(article) || this.canRead(user, article),
      change: ({ createId }, { userId }) => createId === userId,
      comment: (article, user) => this.canRead(user, article),
      readComments: (article, user) => this.canRead(user, article),
    })
    search.add('智库', {
      records: this.records,
      readable: user => [
        ...this.placesOf(user, 'article').map(person => ({ people: { person, role: 'article' } })),
        ...this.placesOf(user, 'class').map(person => ({ people: { person, role: 'class' } })),
        ...this.spaceIdsOf(user).map(person => ({ people: { person, role: 'space article' } })),
      ],
    })
  }

  // ---- Who reads

  /** By which entries of `people` someone finds articles or classes. Visitors find no articles. */
  placesOf({ userId, companyId, dept }: SessionUser, kind: 'article' | 'class') {
    const { people } = this.services
    const isColleague = people.isColleague(userId, companyId)
    if (kind === 'class') return isColleague ? [everybody, companyId, userId] : [everybody]
    if (!isColleague) return []
    const departments: string[] = []
    for (let id = dept?.deptId; id; id = people.departments.get(id)?.parentId) departments.push(id)
    return [companyId, ...departments, userId]
  }

  private spaceIdsOf = ({ userId }: SessionUser) =>
    this.spaces.ids({ people: { person: userId, role: 'member' } })

  /** What someone may do with articles, one bit for each right. */
  permissionsOf = ({ userId }: SessionUser) =>
    this.services.people.accounts.get(userId)?.knowledgePermissions ?? everyRight

  /** Its attached files. Who may neither look at them nor download them learns their names alone. */
  private filesFor(user: SessionUser, { kind, createId }: Stored<Article>, accessory: string) {
    const isOpen = kind === 'class' || createId === user.userId || this.permissionsOf(user) & rightsToFiles
    if (isOpen || !accessory) return accessory
    const files = JSON.parse(accessory) as AttachmentItem[]
    return JSON.stringify(files.map(({ uid, name, type, size }) => ({ uid, name, type, size })))
  }

  auditorsOf = (company: string) => this.auditors.find({ company })?.auditors ?? []

  canRead(user: SessionUser, article: Stored<Article>) {
    const { kind, status, createId, companyId, spaceId } = article
    if (createId === user.userId) return true
    if (kind !== 'class' && status !== 0 && this.auditorsOf(companyId).includes(user.userId)) return true
    if (status !== 2) return false
    if (kind === 'space article') return this.isNear(user, spaceId)
    const places = this.placesOf(user, kind)
    return findersOf(article).some(finder => places.includes(finder))
  }

  /** A single article of a space opens for the colleagues of its members: these share it. */
  private isNear({ userId, companyId: company }: SessionUser, spaceId: string) {
    const { people } = this.services
    const members = this.spaces.get(spaceId)?.members ?? []
    return (
      people.isColleague(userId, company) &&
      people.accounts.count({ company, where: { id: members, gone: false } }) > 0
    )
  }

  /** For those it is written for, who may also say something about it. */
  readable(user: SessionUser, id: string) {
    const article = this.records.get(id)
    if (!article || !this.canRead(user, article)) throw new Refused('该内容不存在或您无权查看')
    return article
  }

  /** For whoever has the link, signed in or not. */
  publicOne(id: string) {
    const article = this.records.get(id)
    return article && isPublic(article) ? article : undefined
  }

  // ---- Lists

  /** A list that somebody looks through, with its search. */
  private found(
    user: SessionUser,
    kind: ArticleKind,
    { title, typeId, industryCode, operation, spaceId = '' }: Partial<ArticlesQuery> & { spaceId?: string },
  ): Filter<Article> {
    const person =
      kind === 'space article' ? [spaceId, drafterIn(spaceId, user.userId)] : this.placesOf(user, kind)
    const { scope, ...where } = kinds[kind].tabs[operation ?? 1]?.(this, user.userId) ?? {}
    return {
      people: { person, role: kind, state: scope, isApart: true },
      where: {
        title: { contains: title },
        typeId: this.types.within(this.treeOf(user, kind, spaceId), { typeId, industryCode }),
        ...where,
      },
    }
  }

  /** Whose types sort the articles of a list. */
  treeOf(user: SessionUser, kind: ArticleKind, spaceId = '') {
    if (kind === 'class') return 'university'
    if (kind === 'space article' && !this.spaceIdsOf(user).includes(spaceId))
      throw new Refused('您不在该空间')
    if (kind === 'space article') return spaceId
    return this.services.people.isColleague(user.userId, user.companyId) ? user.companyId : ''
  }

  typeTree = (user: SessionUser, kind: ArticleKind, spaceId?: string) =>
    this.types.tree(this.treeOf(user, kind, spaceId), kinds[kind].type)

  typesNamed = (user: SessionUser, kind: ArticleKind, name: string, spaceId?: string) =>
    this.types.named(this.treeOf(user, kind, spaceId), kinds[kind].type, name)

  list(
    user: SessionUser,
    kind: ArticleKind,
    { pageNum, pageSize, ...search }: Partial<ArticlesQuery> & { spaceId?: string },
  ) {
    const page = this.records.page({ pageNum, pageSize }, this.found(user, kind, search))
    const unreadCount =
      kind === 'space article' ? undefined : this.unread(user, kind, this.placesOf(user, kind))
    return { ...this.shown(user, page), unreadCount }
  }

  /** What the search field proposes. */
  titles(user: SessionUser, kind: ArticleKind, search: Partial<ArticlesQuery>) {
    const { list } = this.records.page({ pageSize: titlesProposed }, this.found(user, kind, search))
    return [...new Set(list.map(({ title }) => title))]
  }

  /** How many of the articles on these shelves someone has never opened, own ones aside. */
  unread({ userId }: SessionUser, kind: ArticleKind, person: string[]) {
    const key = [userId, kind, ...person].join()
    const state = `${this.records.changes} ${this.reads.countOf(userId)}`
    const known = this.unreadCounts.get(key)
    if (known?.state === state) return known.count
    const except = [...this.reads.of(userId), ...this.records.ids({ owner: userId })]
    const count = this.records.count({ people: { person, role: kind, isApart: true }, except })
    if (this.unreadCounts.size > 10_000) this.unreadCounts.clear()
    this.unreadCounts.set(key, { state, count })
    return count
  }

  /** Many have no title: they are found by their first words. */
  memos(user: SessionUser, { title: contains, ...page }: PageQuery & { title?: string }) {
    const people = { person: user.userId, role: 'own article', state: 0 }
    const any = [{ title: { contains } }, { beginning: { contains } }]
    return this.shown(user, this.records.page(page, { people, any }))
  }

  releases(
    user: SessionUser,
    { scope, status: state, ...page }: PageQuery & { scope?: number; status: number },
  ) {
    const people = { person: user.userId, role: 'own article', state }
    return this.shown(user, this.records.page(page, { people, where: { scope } }))
  }

  releaseCounts({ userId: person }: SessionUser) {
    const count = (state: number, scope?: number) =>
      this.records.count({ people: { person, role: 'own article', state }, where: { scope } })
    return {
      allNumber: count(2),
      privateNumber: count(2, 3),
      sharedNumber: count(2, 1),
      specifyNumber: count(2, 2),
      toBeReviewed: count(1),
      auditNotPass: count(5),
      offShelf: count(3),
    }
  }

  /** Someone's classes. Their author finds the drafts among all, the others what they may see. */
  private worksOf(user: SessionUser, author: string, status: number, operation?: number): Filter<Article> {
    const isOwn = author === user.userId
    const own = {
      person: author,
      role: 'own class',
      state: isOwn && status === 2 && !operation ? [0, 2] : status,
    }
    const where = { isVideo: operation ? operation === 5 : undefined }
    if (isOwn) return { people: own, where }
    if (status !== 2) throw new Refused('只能查看已上架的内容')
    return { people: [own, { person: this.placesOf(user, 'class'), role: 'class' }], where }
  }

  works(
    user: SessionUser,
    {
      userId,
      status,
      operation,
      ...page
    }: PageQuery & { userId: string; status: number; operation?: number },
  ) {
    return this.shown(user, this.records.page(page, this.worksOf(user, userId, status, operation)))
  }

  workCounts(user: SessionUser, author: string) {
    const count = (status: number, operation?: number) =>
      this.records.count(this.worksOf(user, author, status, operation))
    const own = (status: number) => (author === user.userId ? count(status) : 0)
    return {
      allNumber: count(2),
      essayNumber: count(2, 4),
      videoNumber: count(2, 5),
      toBeReviewed: own(1),
      auditNotPass: own(5),
      offShelf: own(3),
    }
  }

  /** The spaces that someone has joined. */
  spacesOf(user: SessionUser, { spaceName, ...page }: PageQuery & { spaceName?: string }) {
    const { people } = this.services
    const { list, total } = this.spaces.page(page, {
      people: { person: user.userId, role: 'member' },
      where: { spaceName: { contains: spaceName } },
    })
    const shown = list.map(({ id, spaceName, avatar, members, createId, createdAt }) => ({
      spaceId: id,
      spaceName,
      avatar,
      unreadCount: this.unread(user, 'space article', [id]),
      memberList: people.accounts.ids({ where: { id: members, gone: false } }),
      createBy: this.nameOf(createId),
      createTime: formatDate(createdAt),
    }))
    return { list: shown, total }
  }

  // ---- What readers leave

  /** The answer is how many do. */
  mark = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].add(this.readable(user, id).id, user.userId)

  unmark = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].remove(this.readable(user, id).id, user.userId)

  markedBy = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].viewers(this.readable(user, id).id, marks === 'likes' ? 'likeTime' : 'collectTime')

  // ---- What is shown

  private shown = (user: SessionUser, { list, total }: { list: Stored<Article>[]; total: number }) => ({
    list: this.show(user, list).map((shown, index) => ({
      ...shown,
      content: escaped(list[index].beginning),
    })),
    total,
  })

  nameOf = (userId: string) => this.services.people.accounts.get(userId)?.nickName ?? ''

  private show(user: SessionUser, articles: Stored<Article>[]) {
    const { userId } = user
    const ids = articles.map(({ id }) => id)
    const [liked, collected, read] = [this.likes, this.collections, this.reads].map(marks =>
      marks.having(ids, userId),
    )
    const comments = this.comments.records.countBy('businessId', { where: { businessId: ids } })
    const nameOf = remembering(this.nameOf)
    return articles.map(article => {
      const { id, createId } = article
      const names = kinds[article.kind]
      return {
        [names.id]: id,
        [names.collected]: collected.has(id) ? '1' : '',
        [names.readers]: this.reads.viewers(id, undefined, articles.length),
        spaceId: article.spaceId || undefined,
        title: article.title,
        content: article.content,
        ctype: article.ctype,
        tab: article.tab,
        video: article.video,
        videoLink: article.videoLink,
        surfacePlot: article.surfacePlot,
        accessory: this.filesFor(user, article, article.accessory),
        typeId: article.typeId,
        typeName: article.typeName,
        scope: article.scope,
        status: article.status,
        sender: createId,
        senderName: nameOf(createId),
        time: formatDate(article.time),
        auditRemark: article.audit.entries.find(({ decision }) => decision === 'rejected')?.remark ?? '',
        isUnread: createId === userId || read.has(id) ? 1 : 0,
        likeCount: this.likes.count(id),
        likeId: liked.has(id) ? '1' : '',
        collects: this.collections.count(id),
        commentCount: comments.get(id) ?? 0,
        viewCount: this.reads.count(id),
      }
    })
  }

  /** Whoever opens an article has read it, also for the seconds since the last time. */
  read(user: SessionUser, id: string, seconds: number) {
    const open = this.publicOne(id)
    if (open && !this.canRead(user, open)) return open
    const article = this.readable(user, id)
    if (article.createId !== user.userId) this.reads.add(id, user.userId, seconds)
    return article
  }

  get(user: SessionUser, id: string, seconds = 0) {
    const article = this.read(user, id, seconds)
    const [shown] = this.show(user, [article])
    if (!this.canRead(user, article)) return { ...shown, trepositoryViewBo: [], isForeign: true }
    return {
      ...shown,
      ...this.audienceOf(article),
      ...this.forAuthor(user, article),
      round: article.audit.round,
    }
  }

  /** For whom it is, by name. Those who have left are no longer among them. */
  private audienceOf({ kind, scope, companyId: company, readers, departments }: Stored<Article>) {
    if (kind !== 'article') return {}
    const { people } = this.services
    const { companyCode } = people.companies.get(company)!
    const chosen = scope === 2 ? listed(readers) : []
    const here = people.accounts.brief(['nickName'], { company, where: { id: chosen, gone: false } })
    const groups = scope === 4 ? people.departments.named(listed(departments)) : []
    return {
      authorizedUser: here.map(({ id }) => id),
      userInfos: here.map(({ id, nickName }) => ({
        userId: id,
        userName: nickName,
        userCode: `${companyCode}-${id}`,
      })),
      deptCode: groups.map(({ id }) => id).join(),
      deptName: groups.map(({ name }) => `[${name}]`),
    }
  }

  /** Who has to read it, of those still here. */
  private forAuthor({ userId }: SessionUser, article: Stored<Article>) {
    if (article.createId !== userId) return {}
    const here = (ids: string) =>
      this.services.people.accounts.ids({ where: { id: listed(ids), gone: false } }).join()
    return { mustRead: here(article.mustRead), mustComment: here(article.mustComment) }
  }

  /**
   * Its texts, the latest first. The author gets them all, an auditor no drafts. Other readers get those that were
   * published for the same people, since an earlier one may have been for a few.
   */
  history(user: SessionUser, articleId: string) {
    const article = this.publicOne(articleId) ?? this.readable(user, articleId)
    const isAuthor = article.createId === user.userId
    const isAuditor = this.auditorsOf(article.companyId).includes(user.userId)
    const own = { articleId, status: { from: isAuthor ? 0 : 1 } }
    const others = { articleId, status: 2, audience: audienceKey(article) }
    const current = this.revisions.ids({ where: { articleId } }, { start: 0, size: 1 })
    const ids = this.revisions.ids({ where: isAuthor || isAuditor ? own : others })
    const found: Stored<Revision>[] = []
    let length = 0
    for (const id of new Set([...current, ...ids])) {
      const revision = this.revisions.get(id)!
      length += revision.content.length
      if (length > mostHistory) break
      found.push(revision)
    }
    return found.map(({ title, accessory, ctype, typeName, time, content, createdAt }) => ({
      title,
      accessory: this.filesFor(user, article, accessory),
      ctype,
      typeName,
      time: formatDate(time),
      content,
      createTime: formatDate(createdAt),
    }))
  }

  /** Takes away what hangs on an article that is gone. */
  forget(articleId: string) {
    for (const id of this.revisions.ids({ where: { articleId } })) this.revisions.remove(id)
    this.told.remove(`told ${articleId}`)
    for (const marks of [this.likes, this.collections, this.reads]) marks.removeAll(articleId)
  }
}

export const articlesOf = domain(services => new Articles(services))
