import type { SessionUser } from '../../src/api/records/session'
import { Refused, savedAlready } from '../http/responses'
import { currentAuditorIds, decide, newRound, replaceAuditor, type AuditDecision } from '../audit'
import type { Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { defineDomain, type Services } from '../services'
import { audienceKey, everybody, keeperOf, splitIds, type Article } from './article'
import { articlesOf, type Articles } from './articles'
import type { ArticleKind } from './articleKinds'
import { checkFilled, type ArticleForm } from './requests'

/** Characters of an article's text in lists. */
const beginning = 200

const ofLeaver = 'article of leaving auditor'
const published = 'article to tell of'
const ofBatch = 'article of a batch'

const notOwn = () => new Refused('内容已删除，或不是您发布的')

/** What a form says of those for whom it is. */
type Audience = Pick<
  ArticleForm,
  'status' | 'scope' | 'authorizedUser' | 'deptCode' | 'mustRead' | 'mustComment'
>

/** What was saved before, and where. */
interface Place {
  id?: string
  spaceId?: string
}

/** Asks an auditor. No page lists what waits for them. */
export const auditCard = ({ id, title }: Stored<Article>) => ({
  description: 'knowledgeBaseReview' as const,
  data: { repositoryId: id, title: encodeURIComponent(title), status: 1 },
})

/** How articles come to the shelf, and who hears of them. Whoever asks is the first argument. */
export class Publishing {
  private readonly records

  constructor(
    private readonly services: Services,
    private readonly articles: Articles,
  ) {
    this.records = articles.records
    services.people.onLeave(leaver => this.replaceAuditor(leaver))
    // Thousands may have to hear of it.
    services.jobQueue.on(published, id => this.tellOf(this.records.get(id)))
    services.jobQueue.on(ofBatch, subject => {
      const [step, id] = subject.split(' ')
      this.steps[step as keyof typeof this.steps](id)
    })
    services.jobQueue.on(ofLeaver, subject => {
      const [id, leaver] = subject.split(' ')
      const article = this.records.get(id)
      if (!article) return
      const [successor] = articles.access.auditorsOf(article.companyId)
      const audit = replaceAuditor(article.audit, leaver, successor)
      this.ask(this.records.change(article, { audit })!, article)
    })
  }

  /** The answer is the article's id. */
  save(user: SessionUser, kind: ArticleKind, form: ArticleForm, { id, spaceId = '' }: Place = {}) {
    const { people, now } = this.services
    const { userId, companyId } = user
    if (!people.isColleague(userId, companyId)) throw new Refused('访客不能发布内容')
    const former = id ? this.own(user, id) : undefined
    if (former && former.kind !== kind) throw new Refused('该内容不存在')

    const isDraft = form.status === 0
    if (!isDraft) checkFilled(form, kind)
    const isThere = !!former && !!spaceId && former.spaceId === spaceId
    const treeOf = isThere ? spaceId : this.articles.typeTreeIdOf(user, kind, spaceId)
    const types = this.articles.types.path(treeOf, form.typeId)
    if (!isDraft && !types.length) throw new Refused('该类别已不存在，请重新选择')

    const asks = !isDraft && kind !== 'class'
    const { title, tab, content, video, videoLink, surfacePlot, accessory } = form
    const article: Article = {
      kind,
      spaceId,
      title: title.trim(),
      tab,
      isVideo: tab === '1',
      content,
      beginning: textOfHtml(content).replace(/\s+/g, ' ').slice(0, beginning),
      // Sheets are written elsewhere.
      ctype: former?.ctype ?? '1',
      video,
      videoLink,
      surfacePlot,
      accessory,
      typeId: types.at(-1)?.id ?? '',
      typeName: (kind === 'space article' ? types.slice(-1) : types).map(({ typeName }) => typeName).join(),
      ...this.audience(user, kind, form, spaceId),
      status: asks ? 1 : isDraft ? 0 : 2,
      audit: newRound(
        { rule: 'one', auditorIds: asks ? this.articles.access.auditorsOf(companyId) : [] },
        former?.audit,
      ),
      time: former?.hasBeenPublished ? former.time : now(),
      hasBeenPublished: former?.hasBeenPublished || (kind === 'class' && !isDraft),
    }
    const saved = former
      ? this.records.change(former, article)!
      : this.records.insert(article, { companyId, ownerId: userId, createdAt: now() })
    if (kind === 'class') this.setOutToTell(saved.id)
    else {
      const { ctype, typeName, time } = article
      const audience = audienceKey(article)
      const revision = { title, accessory, ctype, typeName, time, content, articleId: saved.id, audience }
      this.articles.revisions.insert(
        { ...revision, status: isDraft ? 0 : 1 },
        { companyId, ownerId: userId, createdAt: now() },
      )
      this.ask(saved, former)
    }
    return saved.id
  }

  /** Saved once more with another text, since the answer got lost. What an auditor has decided on stays. */
  resubmit(user: SessionUser, kind: ArticleKind, form: ArticleForm, place: Place & { id: string }) {
    const saved = this.records.get(place.id)
    if (!saved || saved.audit.entries.some(({ decision }) => decision)) throw savedAlready()
    return this.save(user, kind, form, place)
  }

  /** For whom it is. A draft is the author's, an article of a space the space's. */
  private audience(
    { userId, companyId = '', dept }: SessionUser,
    kind: ArticleKind,
    { status, scope, authorizedUser, deptCode, mustRead, mustComment }: Audience,
    spaceId = '',
  ) {
    const nobody = { readers: '', departments: '', places: '', mustRead: '', mustComment: '' }
    if (status === 0) return { ...nobody, scope: 3 }
    if (kind === 'space article') return { ...nobody, places: spaceId, scope: 1 }

    const { people } = this.services
    const here = (ids: string[]) =>
      people.accounts.ids({ companyId, where: { id: ids, gone: false, visitor: false } }).join()
    const musts = { mustRead: here(mustRead), mustComment: here(mustComment) }
    const isClass = kind === 'class'
    if (scope === 1)
      return { ...nobody, ...(!isClass && musts), scope, places: isClass ? everybody : companyId }
    if (isClass && scope === 2) {
      const companies = people.companies.ids({ where: { id: authorizedUser } })
      if (!companies.length) throw new Refused('请选择可见公司')
      const places = [...companies, ...(companies.includes(companyId) ? [] : [userId])]
      return { ...nobody, scope, readers: companies.join(), places: places.join() }
    }
    if (scope === 4) {
      if (isClass) throw new Refused('请选择可见范围')
      const departments = people.departments.ids({ companyId, where: { id: deptCode } })
      if (!departments.length) throw new Refused('请选择共享部门')
      const within = this.departmentsWithin(companyId, departments)
      const places = departments.filter(id => !within.below.has(id))
      if (!within.all.has(dept?.deptId ?? '')) places.push(userId)
      return { ...nobody, ...musts, scope, departments: departments.join(), places: places.join() }
    }
    if (!isClass && scope === 3) return { ...nobody, scope }
    const readers = here(authorizedUser)
    if (!readers) throw new Refused('所选人员均已离职，请重新选择')
    return { ...nobody, ...(!isClass && musts), scope, readers }
  }

  /** Some departments with those below them, and the latter alone. */
  private departmentsWithin(companyId: string, departments: string[]) {
    const all = new Set(departments)
    const below = new Set<string>()
    // Departments are older than those below them.
    for (const { id, parentId = '' } of this.services.people.departments.list({
      companyId,
      isOldestFirst: true,
    }))
      if (all.has(parentId)) {
        all.add(id)
        below.add(id)
      }
    return { all, below }
  }

  // ---- The audit

  /** Tells the auditors of an article that has begun to wait for them. */
  private ask(article: Stored<Article>, former?: Stored<Article>) {
    const known = former ? currentAuditorIds(former.audit) : []
    const asked = currentAuditorIds(article.audit).filter(auditor => !known.includes(auditor))
    for (const to of asked) this.services.chat.notify({ to, ...auditCard(article) })
  }

  /** One of the auditors decides for all, on what they have read. */
  decide(user: SessionUser, id: string, decision: AuditDecision) {
    const article = this.articles.access.findReadable(user, id)
    const audit = decide(article.audit, user.userId, decision)
    // The answer to the first tap was lost.
    if (audit === article.audit) return
    if (decision.decision === 'rejected') return void this.records.change(article, { audit, status: 5 })
    const time = article.hasBeenPublished ? article.time : this.services.now()
    this.records.change(article, { audit, time, status: 2, hasBeenPublished: true })
    const revision = this.articles.revisions.find({ where: { articleId: id } })
    if (revision) this.articles.revisions.change(revision, { status: 2, time })
    this.setOutToTell(id)
  }

  /** Without the last auditor the next one up takes over. */
  private replaceAuditor(leaver: string) {
    const { people, jobQueue } = this.services
    const { companyId } = people.accounts.get(leaver)!
    const held = this.articles.access.auditors.find({ companyId })
    if (!held?.auditors.includes(leaver)) return
    const others = held.auditors.filter(auditor => auditor !== leaver)
    const nextUp = others.length ? undefined : people.successorIdOf(leaver)
    this.articles.access.auditors.change(held.id, { auditors: nextUp ? [nextUp] : others })
    const waiting = this.records.ids({ people: { person: leaver, role: 'auditor', state: 'asked' } })
    jobQueue.enqueueAll(
      ofLeaver,
      waiting.map(id => `${id} ${leaver}`),
    )
  }

  // ---- Who hears of it

  private setOutToTell = (id: string) => this.services.jobQueue.schedule(published, id, this.services.now())

  private tellOf(article: Stored<Article> | undefined) {
    if (article?.status !== 2) return
    if (article.kind === 'class') this.tellFollowers(article)
    else this.remind(article)
  }

  /** Tells those of these people who have not heard of the article yet. */
  private tell({ id, companyId }: Stored<Article>, notices: { to: string[]; data: object }[]) {
    const { chat } = this.services
    const { notifiedReaders } = this.articles
    const key = `told ${id}`
    const known = new Set(splitIds(notifiedReaders.get(key)?.userIds ?? ''))
    for (const { to, data } of notices) {
      const news = to.filter(userId => !known.has(userId))
      if (!news.length) continue
      chat.notify({ to: news, description: 'must', data })
      for (const userId of news) known.add(userId)
    }
    const userIds = [...known].join()
    if (!notifiedReaders.change(key, { userIds })) notifiedReaders.insert({ userIds }, { companyId }, key)
  }

  /** Tells those who must read or comment on it. */
  private remind(article: Stored<Article>) {
    const { id, title, mustRead, mustComment } = article
    const notice = (must: string, info: string) => {
      const to = this.findersAmong(article, splitIds(must))
      return { to, data: { info, title, repositoryId: id } }
    }
    this.tell(article, [
      notice(mustComment, `请阅读并评论《${title}》`),
      notice(mustRead, `请阅读《${title}》`),
    ])
  }

  /** Those of many colleagues who may read an article on the shelf; its author needs no reminder. */
  private findersAmong(
    { scope, companyId, createId, readers, departments }: Stored<Article>,
    userIds: string[],
  ) {
    const chosen = new Set(scope === 2 ? splitIds(readers) : userIds)
    const deptId = scope === 4 ? [...this.departmentsWithin(companyId, splitIds(departments)).all] : undefined
    const id = userIds.filter(userId => chosen.has(userId) && userId !== createId)
    return this.services.people.accounts.ids({
      companyId,
      where: { id, deptId, gone: false, visitor: false },
    })
  }

  /** Tells the followers of a class's author who may see it. */
  private tellFollowers(article: Stored<Article>) {
    const { id, title, scope, createId } = article
    const readers = new Set(splitIds(article.readers))
    const followers = this.articles.follows.userIdsOn(createId)
    const where = {
      1: {},
      2: { companyId: [...readers], visitor: false },
      3: { id: followers.filter(userId => readers.has(userId)) },
    }[scope]
    const { people } = this.services
    const userName = people.nameOf(createId)
    this.tell(article, [
      {
        to: people.accounts.ids({ where: { id: followers, gone: false, ...where } }),
        data: { msgType: 'UNIVERSITY_UPDATE', userName, title, universityId: id },
      },
    ])
  }

  // ---- What authors do with their own

  private own({ userId }: SessionUser, id: string) {
    const article = this.records.get(id)
    if (!article || keeperOf(article) !== userId) throw notOwn()
    return article
  }

  /** A batch holds for all of its articles or for none. */
  private chosen({ userId }: SessionUser, ids: string[]) {
    const found = this.records.pluck(['kind', 'status'], {
      where: { id: ids },
      any: [{ keeper: userId }, { createId: userId, keeper: null }],
    })
    if (found.length !== ids.length) throw notOwn()
    return found
  }

  /** What is done with each of a batch. */
  private readonly steps = {
    up: (id: string) => void this.records.change(id, { status: 2 }),
    down: (id: string) => void this.records.change(id, { status: 3 }),
    share: (id: string) => {
      const article = this.records.get(id)
      if (article) this.records.change(article, { scope: 1, places: article.companyId })
    },
    remove: (id: string) => {
      this.records.remove(id)
      this.articles.removeRelated(id)
    },
  }

  /** A hundred long ones take half a second: they follow between the requests of others. */
  private doEach(step: keyof typeof this.steps, articles: { id: string }[]) {
    const ids = articles.map(({ id }) => id)
    if (this.records.canChangeAtOnce(ids)) ids.forEach(this.steps[step])
    else
      this.services.jobQueue.enqueueAll(
        ofBatch,
        ids.map(id => `${step} ${id}`),
      )
  }

  putOnShelf(user: SessionUser, ids: string[]) {
    const articles = this.chosen(user, ids)
    if (articles.some(({ status }) => status !== 3)) throw new Refused('只有已下架的内容可以上架')
    this.doEach('up', articles)
  }

  takeOffShelf(user: SessionUser, ids: string[]) {
    const articles = this.chosen(user, ids)
    if (articles.some(({ status }) => status !== 2)) throw new Refused('只有已上架的内容可以下架')
    this.doEach('down', articles)
  }

  share(user: SessionUser, ids: string[]) {
    const articles = this.chosen(user, ids)
    if (articles.some(({ status, kind }) => status === 0 || kind === 'class'))
      throw new Refused('草稿不能共享')
    this.doEach(
      'share',
      articles.filter(({ kind }) => kind === 'article'),
    )
  }

  /** The permissions request that follows the save of a class says the same once more. */
  setReaders(user: SessionUser, id: string, scope: 1 | 2 | 3, authorizedUser: string[]) {
    const article = this.own(user, id)
    if (article.kind !== 'class') throw new Refused('该内容不存在')
    if (article.status === 0) return
    const form: Audience = { status: 2, scope, authorizedUser, deptCode: [], mustRead: [], mustComment: [] }
    this.records.change(article, this.audience(user, 'class', form))
    this.setOutToTell(id)
  }

  remove(user: SessionUser, ids: string[]) {
    this.doEach('remove', this.chosen(user, ids))
  }
}

export const publishingOf = defineDomain(services => new Publishing(services, articlesOf(services)))
