import { html } from 'hono/html'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { Refused } from '../http/responses'
import { auditPeople } from '../audit'
import { commentsOf } from '../comments'
import { inherit } from '../leavers'
import { Marks } from '../marks'
import { Records, type Filter, type Involvement, type PageQuery, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { defineDomain, type Services } from '../services'
import { audienceKey, audienceOf, keeperOf, splitIds, type Article } from './article'
import { articleKinds, type ArticleKind } from './articleKinds'
import type { ArticlesQuery } from './requests'
import { ArticleAccess } from './articleAccess'
import { ArticleTypes } from './articleTypes'

/** A version of an article. University classes have none. */
interface Revision extends Pick<Article, 'title' | 'accessory' | 'ctype' | 'typeName' | 'time' | 'content'> {
  articleId: string
  /** 0: draft, 1: submitted, 2: published. */
  status: 0 | 1 | 2
  /** From `audienceKey`: equal for versions with the same readers. */
  audience: string
}

/** Lists of a space also contain the user's own drafts, which are found by this key. */
const draftAuthorKey = (spaceId: string, userId: string) => `${spaceId} ${userId}`

/** Roles of authors and their successors in the `people` index. */
const ownArticles = ['own article', 'kept own article']

function peopleOf(article: Stored<Article>): Involvement[] {
  const { kind, status, scope, createId, keeper, spaceId, audit } = article
  const own = kind === 'class' ? 'own class' : 'own article'
  if (status === 0 && kind === 'space article')
    return [{ person: draftAuthorKey(spaceId, createId), role: kind }]
  return [
    { person: createId, role: own, state: status },
    ...(keeper ? [{ person: keeper, role: `kept ${own}`, state: status }] : []),
    ...auditPeople(audit),
    ...(status === 2 ? audienceOf(article).map(person => ({ person, role: kind, state: scope })) : []),
  ]
}

/** Characters per response: hundreds of long revisions would block the server. */
const maxHistoryLength = 2_000_000
const maxTitleSuggestions = 10

const escapeHtml = (text: string) => html`${text}`.toString()

export class Articles {
  readonly records
  readonly revisions
  readonly notifiedReaders
  readonly access
  readonly types
  readonly likes
  readonly collections
  readonly reads
  readonly follows
  private readonly comments
  private readonly unreadCounts = new Map<string, { state: string; count: number }>()

  constructor(private readonly services: Services) {
    const { db } = services
    this.records = new Records<Article>(db, 'article', {
      fields: ['kind', 'status', 'title', 'typeId', 'scope', 'isVideo', 'keeper'],
      people: peopleOf,
      sortKey: ({ time }) => time,
      searchTexts: ({ title, content }) => [title, textOfHtml(content)],
      searchFields: ['title', 'content'],
      isUnlimited: true,
      shortenedFields: ['content', 'readers', 'departments', 'places', 'mustRead', 'mustComment'],
      omittedFields: ['accessory'],
    })
    this.revisions = new Records<Revision>(db, 'article-revision', {
      fields: ['articleId', 'status', 'audience'],
      orders: [['articleId', {}]],
      isUnlimited: true,
    })
    this.notifiedReaders = new Records<{ userIds: string }>(db, 'article-notices')
    this.access = new ArticleAccess(services, this.records)
    this.inherit('智库文章', { kind: ['article', 'space article'], scope: [1, 2, 4] })
    this.inherit('大学课程', { kind: 'class' })
    this.types = new ArticleTypes(services)
    this.likes = new Marks(services, 'article-like')
    this.collections = new Marks(services, 'article-collection')
    this.reads = new Marks(services, 'article-reading')
    this.follows = new Marks(services, 'expert-following')
    this.comments = commentsOf(services)
  }

  /**
   * Passes articles that are meant for others on to the author's successor (`keeper`), and on again when that person
   * leaves.
   */
  private inherit(name: string, where: Filter<Article>['where']) {
    inherit(this.services, name, this.records, {
      openRecords: leaverId => ({
        ownerId: undefined,
        any: [{ createId: leaverId, keeper: null }, { keeper: leaverId }],
        where: { ...where, status: [1, 2, 3, 5] },
      }),
      responsibleId: keeperOf,
      passOn: (article, keeper) => this.records.change(article, { keeper }),
    })
  }

  // ---- Lists

  private searchFilter(
    user: SessionUser,
    kind: ArticleKind,
    { title, typeId, industryCode, operation, spaceId = '' }: Partial<ArticlesQuery> & { spaceId?: string },
  ): Filter<Article> {
    const person =
      kind === 'space article'
        ? [spaceId, draftAuthorKey(spaceId, user.userId)]
        : this.access.membershipsOf(user, kind)
    const { scope, ...where } = articleKinds[kind].tabs[operation ?? 1]?.(this, user.userId) ?? {}
    return {
      people: { person, role: kind, state: scope, isDisjoint: true },
      where: {
        title: { contains: title },
        typeId: this.types.idsBelow(this.typeTreeIdOf(user, kind, spaceId), { typeId, industryCode }),
        ...where,
      },
    }
  }

  /** Returns the id of the company or space whose article types apply, or "university". Visitors get no company id. */
  typeTreeIdOf(user: SessionUser, kind: ArticleKind, spaceId = '') {
    if (kind === 'class') return 'university'
    if (kind === 'space article' && !this.access.spaceIdsOf(user).includes(spaceId))
      throw new Refused('您不在该空间')
    if (kind === 'space article') return spaceId
    return this.services.people.isColleague(user.userId, user.companyId) ? user.companyId : ''
  }

  /** Successors may edit an author's articles in spaces that they haven't joined, so they get the spaces' types. */
  typeTree(user: SessionUser, kind: ArticleKind, spaceId = '') {
    const isColleagueOfMember = kind === 'space article' && this.access.isColleagueOfMember(user, spaceId)
    return this.types.tree(
      isColleagueOfMember ? spaceId : this.typeTreeIdOf(user, kind, spaceId),
      articleKinds[kind].type,
    )
  }

  searchTypes = (user: SessionUser, kind: ArticleKind, name: string, spaceId?: string) =>
    this.types.search(this.typeTreeIdOf(user, kind, spaceId), articleKinds[kind].type, name)

  list(
    user: SessionUser,
    kind: ArticleKind,
    { pageNum, pageSize, ...search }: Partial<ArticlesQuery> & { spaceId?: string },
  ) {
    const page = this.records.page({ pageNum, pageSize }, this.searchFilter(user, kind, search))
    const unreadCount =
      kind === 'space article'
        ? undefined
        : this.countUnread(user, kind, this.access.membershipsOf(user, kind))
    return { ...this.showPage(user, page), unreadCount }
  }

  titles(user: SessionUser, kind: ArticleKind, search: Partial<ArticlesQuery>) {
    const { list } = this.records.page(
      { pageSize: maxTitleSuggestions },
      this.searchFilter(user, kind, search),
    )
    return [...new Set(list.map(({ title }) => title))]
  }

  /** Counts articles that the user has never opened. The user's own don't count. */
  countUnread({ userId }: SessionUser, kind: ArticleKind, memberships: string[]) {
    const key = [userId, kind, ...memberships].join()
    const state = `${this.records.changes} ${this.reads.countMarkedBy(userId)}`
    const cached = this.unreadCounts.get(key)
    if (cached?.state === state) return cached.count
    const exceptIds = [...this.reads.idsMarkedBy(userId), ...this.records.ids({ ownerId: userId })]
    const count = this.records.count({
      people: { person: memberships, role: kind, isDisjoint: true },
      exceptIds,
    })
    if (this.unreadCounts.size > 10_000) this.unreadCounts.clear()
    this.unreadCounts.set(key, { state, count })
    return count
  }

  /** Memos are drafts. Many have no title, so their first words are searched too. */
  memos(user: SessionUser, { title: contains, ...page }: PageQuery & { title?: string }) {
    const people = { person: user.userId, role: 'own article', state: 0 }
    const any = [{ title: { contains } }, { beginning: { contains } }]
    return this.showPage(user, this.records.page(page, { people, any }))
  }

  releases(
    user: SessionUser,
    { scope, status: state, ...page }: PageQuery & { scope?: number; status: number },
  ) {
    const people = { person: user.userId, role: ownArticles, state }
    return this.showPage(user, this.records.page(page, { people, where: { scope } }))
  }

  releaseCounts({ userId: person }: SessionUser) {
    const count = (state: number, scope?: number) =>
      this.records.count({ people: { person, role: ownArticles, state }, where: { scope } })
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

  /** Filter for the university classes of an author. Authors also find their own drafts. */
  private worksOf(user: SessionUser, author: string, status: number, operation?: number): Filter<Article> {
    const isOwn = author === user.userId
    const own = {
      person: author,
      role: isOwn ? ['own class', 'kept own class'] : 'own class',
      state: isOwn && status === 2 && !operation ? [0, 2] : status,
    }
    const where = { isVideo: operation ? operation === 5 : undefined }
    if (isOwn) return { people: own, where }
    if (status !== 2) throw new Refused('只能查看已上架的内容')
    return { people: [own, { person: this.access.membershipsOf(user, 'class'), role: 'class' }], where }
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
    return this.showPage(user, this.records.page(page, this.worksOf(user, userId, status, operation)))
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

  spacesOf(user: SessionUser, { spaceName, ...page }: PageQuery & { spaceName?: string }) {
    const { people } = this.services
    const { list, total } = this.access.spaces.page(page, {
      people: { person: user.userId, role: 'member' },
      where: { spaceName: { contains: spaceName } },
    })
    const shown = list.map(({ id, spaceName, avatar, members, createId, createdAt }) => ({
      spaceId: id,
      spaceName,
      avatar,
      unreadCount: this.countUnread(user, 'space article', [id]),
      memberList: people.accounts.ids({ where: { id: members, gone: false } }),
      createBy: this.services.people.nameOf(createId),
      createTime: formatDate(createdAt),
    }))
    return { list: shown, total }
  }

  // ---- Likes and favourites

  /** Returns the new number of likes or favourites. */
  mark = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].add(this.access.findReadable(user, id).id, user.userId)

  unmark = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].remove(this.access.findReadable(user, id).id, user.userId)

  markedBy = (user: SessionUser, marks: 'likes' | 'collections', id: string) =>
    this[marks].viewers(this.access.findReadable(user, id).id, marks === 'likes' ? 'likeTime' : 'collectTime')

  // ---- Responses

  private showPage = (user: SessionUser, { list, total }: { list: Stored<Article>[]; total: number }) => ({
    list: this.show(user, list).map((shown, index) => ({
      ...shown,
      content: escapeHtml(list[index].beginning),
    })),
    total,
  })

  private show(user: SessionUser, articles: Stored<Article>[]) {
    const { userId } = user
    const ids = articles.map(({ id }) => id)
    const [liked, collected, read] = [this.likes, this.collections, this.reads].map(marks =>
      marks.filterMarked(ids, userId),
    )
    const comments = this.comments.records.countBy('businessId', { where: { businessId: ids } })
    return articles.map(article => {
      const { id, createId } = article
      const fieldNames = articleKinds[article.kind]
      return {
        [fieldNames.id]: id,
        [fieldNames.collected]: collected.has(id) ? '1' : '',
        [fieldNames.readers]: this.reads.viewers(id, undefined, articles.length),
        spaceId: article.spaceId || undefined,
        title: article.title,
        content: article.content,
        ctype: article.ctype,
        tab: article.tab,
        video: article.video,
        videoLink: article.videoLink,
        surfacePlot: article.surfacePlot,
        accessory: this.access.visibleFiles(user, article, article.accessory),
        typeId: article.typeId,
        typeName: article.typeName,
        scope: article.scope,
        status: article.status,
        sender: createId,
        senderName: this.services.people.nameOf(createId),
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

  /** Marks the article as read, unless the user is the author or only has the link. */
  read(user: SessionUser, id: string, seconds: number) {
    const publicArticle = this.access.findPublic(id)
    if (publicArticle && !this.access.canRead(user, publicArticle)) return publicArticle
    const article = this.access.findReadable(user, id)
    if (article.createId !== user.userId) this.reads.add(id, user.userId, seconds)
    return article
  }

  /** With `sharing`, returns the chosen readers to all, not just the author, and counts no reading. */
  get(user: SessionUser, id: string, seconds = 0, { sharing = false } = {}) {
    const article = sharing ? this.access.findReadable(user, id) : this.read(user, id, seconds)
    const [shown] = this.show(user, [article])
    if (!this.access.canRead(user, article)) return { ...shown, trepositoryViewBo: [], isForeign: true }
    return {
      ...shown,
      ...((sharing || keeperOf(article) === user.userId) && this.audienceNames(article)),
      ...this.authorFields(user, article),
      round: article.audit.round,
    }
  }

  /** The people and departments chosen as readers, without people who have left. */
  private audienceNames({ kind, scope, companyId, readers, departments }: Stored<Article>) {
    if (kind !== 'article') return {}
    const { people } = this.services
    const { companyCode } = people.companies.get(companyId)!
    const chosen = scope === 2 ? splitIds(readers) : []
    const activeAccounts = people.accounts.pluck(['nickName'], {
      companyId,
      where: { id: chosen, gone: false },
    })
    const chosenDepartments = scope === 4 ? people.departments.getMany(splitIds(departments)) : []
    return {
      authorizedUser: activeAccounts.map(({ id }) => id),
      userInfos: activeAccounts.map(({ id, nickName }) => ({
        userId: id,
        userName: nickName,
        userCode: `${companyCode}-${id}`,
      })),
      deptCode: chosenDepartments.map(({ id }) => id).join(),
      deptName: chosenDepartments.map(({ name }) => `[${name}]`),
    }
  }

  /** Whether the user may edit the article, and who has to read it or comment, without people who have left. */
  private authorFields({ userId }: SessionUser, article: Stored<Article>) {
    if (keeperOf(article) !== userId) return { mayEdit: false }
    const activeIds = (ids: string) =>
      this.services.people.accounts.ids({ where: { id: splitIds(ids), gone: false } }).join()
    return {
      mayEdit: true,
      mustRead: activeIds(article.mustRead),
      mustComment: activeIds(article.mustComment),
    }
  }

  /**
   * Returns the versions, newest first. Auditors get no drafts. Other readers only get the current version and those
   * published for the same readers: the rest may have been for fewer people.
   */
  history(user: SessionUser, articleId: string) {
    const article = this.access.findPublic(articleId) ?? this.access.findReadable(user, articleId)
    const isAuthor = keeperOf(article) === user.userId
    const isAuditor = this.access.auditorsOf(article.companyId).includes(user.userId)
    const own = { articleId, status: { from: isAuthor ? 0 : 1 } }
    const others = { articleId, status: 2, audience: audienceKey(article) }
    const current = this.revisions.ids({ where: { articleId } }, { start: 0, size: 1 })
    const ids = this.revisions.ids({ where: isAuthor || isAuditor ? own : others })
    const shownRevisions: Stored<Revision>[] = []
    let length = 0
    for (const id of new Set([...current, ...ids])) {
      const revision = this.revisions.get(id)!
      length += revision.content.length
      if (length > maxHistoryLength) break
      shownRevisions.push(revision)
    }
    return shownRevisions.map(({ title, accessory, ctype, typeName, time, content, createdAt }) => ({
      title,
      accessory: this.access.visibleFiles(user, article, accessory),
      ctype,
      typeName,
      time: formatDate(time),
      content,
      createTime: formatDate(createdAt),
    }))
  }

  removeRelated(articleId: string) {
    for (const id of this.revisions.ids({ where: { articleId } })) this.revisions.remove(id)
    this.notifiedReaders.remove(`told ${articleId}`)
    for (const marks of [this.likes, this.collections, this.reads]) marks.removeAll(articleId)
  }
}

export const articlesOf = defineDomain(services => new Articles(services))
