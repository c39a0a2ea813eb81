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

/** In characters. Lists show this much of the text. */
const beginningLength = 200

const leaverJob = 'article of leaving auditor'
const publishedJob = 'article to tell of'
const batchJob = 'article of a batch'

const notOwn = () => new Refused('内容已删除，或不是您发布的')

/** Fields that say who may read the article, and who has to read or comment. */
type AudienceForm = Pick<
  ArticleForm,
  'status' | 'scope' | 'authorizedUser' | 'deptCode' | 'mustRead' | 'mustComment'
>

/** The article to change, if there is one, and its space. */
interface SaveTarget {
  id?: string
  spaceId?: string
}

/** The chat card that asks an auditor for a decision. Auditors find pending audits only there. */
export const auditCard = ({ id, title }: Stored<Article>) => ({
  description: 'knowledgeBaseReview' as const,
  data: { repositoryId: id, title: encodeURIComponent(title), status: 1 },
})

export class Publishing {
  private readonly records

  constructor(
    private readonly services: Services,
    private readonly articles: Articles,
  ) {
    this.records = articles.records
    services.people.onLeave(leaverId => this.replaceAuditor(leaverId))
    // A job, since thousands of people may have to be notified.
    services.jobQueue.on(publishedJob, id => this.sendNotices(this.records.get(id)))
    services.jobQueue.on(batchJob, subject => {
      const [step, id] = subject.split(' ')
      this.batchSteps[step as keyof typeof this.batchSteps](id)
    })
    services.jobQueue.on(leaverJob, subject => {
      const [id, leaverId] = subject.split(' ')
      const article = this.records.get(id)
      if (!article) return
      const [successorId] = articles.access.auditorsOf(article.companyId)
      const audit = replaceAuditor(article.audit, leaverId, successorId)
      this.notifyAuditors(this.records.change(article, { audit })!, article)
    })
  }

  save(user: SessionUser, kind: ArticleKind, form: ArticleForm, { id, spaceId = '' }: SaveTarget = {}) {
    const { people, now } = this.services
    const { userId, companyId } = user
    if (!people.isColleague(userId, companyId)) throw new Refused('游客不能发布内容')
    const previous = id ? this.findOwn(user, id) : undefined
    if (previous && previous.kind !== kind) throw new Refused('该内容不存在')

    const isDraft = form.status === 0
    if (!isDraft) checkFilled(form, kind)
    const staysInSpace = !!previous && !!spaceId && previous.spaceId === spaceId
    const treeOf = staysInSpace ? spaceId : this.articles.typeTreeIdOf(user, kind, spaceId)
    const types = this.articles.types.path(treeOf, form.typeId)
    if (!isDraft && !types.length) throw new Refused('该类别已不存在，请重新选择')

    const needsAudit = !isDraft && kind !== 'class'
    const { title, tab, content, video, videoLink, surfacePlot, accessory } = form
    const article: Article = {
      kind,
      spaceId,
      title: title.trim(),
      tab,
      isVideo: tab === '1',
      content,
      beginning: textOfHtml(content).replace(/\s+/g, ' ').slice(0, beginningLength),
      // New articles are texts, since the app can't create spreadsheets.
      ctype: previous?.ctype ?? '1',
      video,
      videoLink,
      surfacePlot,
      accessory,
      typeId: types.at(-1)?.id ?? '',
      typeName: (kind === 'space article' ? types.slice(-1) : types).map(({ typeName }) => typeName).join(),
      ...this.toAudience(user, kind, form, spaceId),
      status: needsAudit ? 1 : isDraft ? 0 : 2,
      audit: newRound(
        { rule: 'one', auditorIds: needsAudit ? this.articles.access.auditorsOf(companyId) : [] },
        previous?.audit,
      ),
      time: previous?.hasBeenPublished ? previous.time : now(),
      hasBeenPublished: previous?.hasBeenPublished || (kind === 'class' && !isDraft),
    }
    const saved = previous
      ? this.records.change(previous, article)!
      : this.records.insert(article, { companyId, ownerId: userId, createdAt: now() })
    if (kind === 'class') this.scheduleNotices(saved.id)
    else {
      const { ctype, typeName, time } = article
      const audience = audienceKey(article)
      const revision = { title, accessory, ctype, typeName, time, content, articleId: saved.id, audience }
      this.articles.revisions.insert(
        { ...revision, status: isDraft ? 0 : 1 },
        { companyId, ownerId: userId, createdAt: now() },
      )
      this.notifyAuditors(saved, previous)
    }
    return saved.id
  }

  /** For resubmitted forms. Refuses once an auditor has decided. */
  resubmit(user: SessionUser, kind: ArticleKind, form: ArticleForm, target: SaveTarget & { id: string }) {
    const saved = this.records.get(target.id)
    if (!saved || saved.audit.entries.some(({ decision }) => decision)) throw savedAlready()
    return this.save(user, kind, form, target)
  }

  /**
   * Returns who may read the article, and who has to read or comment. Drafts are for the author, articles of a space
   * for its members.
   */
  private toAudience(
    { userId, companyId = '', dept }: SessionUser,
    kind: ArticleKind,
    { status, scope, authorizedUser, deptCode, mustRead, mustComment }: AudienceForm,
    spaceId = '',
  ) {
    const nobody = { readers: '', departments: '', places: '', mustRead: '', mustComment: '' }
    if (status === 0) return { ...nobody, scope: 3 }
    if (kind === 'space article') return { ...nobody, places: spaceId, scope: 1 }

    const { people } = this.services
    const activeIds = (ids: string[]) =>
      people.accounts.ids({ companyId, where: { id: ids, gone: false, visitor: false } }).join()
    const requiredReaders = { mustRead: activeIds(mustRead), mustComment: activeIds(mustComment) }
    const isClass = kind === 'class'
    if (scope === 1)
      return { ...nobody, ...(!isClass && requiredReaders), scope, places: isClass ? everybody : companyId }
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
      const subtree = this.withSubdepartments(companyId, departments)
      const places = departments.filter(id => !subtree.below.has(id))
      if (!subtree.all.has(dept?.deptId ?? '')) places.push(userId)
      return { ...nobody, ...requiredReaders, scope, departments: departments.join(), places: places.join() }
    }
    if (!isClass && scope === 3) return { ...nobody, scope }
    const readers = activeIds(authorizedUser)
    if (!readers) throw new Refused('所选人员均已离职，请重新选择')
    return { ...nobody, ...(!isClass && requiredReaders), scope, readers }
  }

  /** `below` contains the departments below the given ones, and `all` both. */
  private withSubdepartments(companyId: string, departments: string[]) {
    const all = new Set(departments)
    const below = new Set<string>()
    // Departments are older than their subdepartments, so one loop finds all.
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

  // ---- Audits

  private notifyAuditors(article: Stored<Article>, previous?: Stored<Article>) {
    const notifiedIds = previous ? currentAuditorIds(previous.audit) : []
    const newIds = currentAuditorIds(article.audit).filter(auditor => !notifiedIds.includes(auditor))
    for (const to of newIds) this.services.chat.notify({ to, ...auditCard(article) })
  }

  /** Saves an auditor's decision, which counts for all auditors. */
  decide(user: SessionUser, id: string, decision: AuditDecision) {
    const article = this.articles.access.findReadable(user, id)
    const audit = decide(article.audit, user.userId, decision)
    // A retry: the response to the first tap was lost.
    if (audit === article.audit) return
    if (decision.decision === 'rejected') return void this.records.change(article, { audit, status: 5 })
    const time = article.hasBeenPublished ? article.time : this.services.now()
    this.records.change(article, { audit, time, status: 2, hasBeenPublished: true })
    const revision = this.articles.revisions.find({ where: { articleId: id } })
    if (revision) this.articles.revisions.change(revision, { status: 2, time })
    this.scheduleNotices(id)
  }

  /** Removes an auditor who leaves. If no other auditor is left, the successor takes over. */
  private replaceAuditor(leaverId: string) {
    const { people, jobQueue } = this.services
    const { companyId } = people.accounts.get(leaverId)!
    const auditorRecord = this.articles.access.auditors.find({ companyId })
    if (!auditorRecord?.auditors.includes(leaverId)) return
    const others = auditorRecord.auditors.filter(auditor => auditor !== leaverId)
    const successorId = others.length ? undefined : people.successorIdOf(leaverId)
    this.articles.access.auditors.change(auditorRecord.id, { auditors: successorId ? [successorId] : others })
    const waitingIds = this.records.ids({ people: { person: leaverId, role: 'auditor', state: 'asked' } })
    jobQueue.enqueueAll(
      leaverJob,
      waitingIds.map(id => `${id} ${leaverId}`),
    )
  }

  // ---- Notices

  private scheduleNotices = (id: string) =>
    this.services.jobQueue.schedule(publishedJob, id, this.services.now())

  private sendNotices(article: Stored<Article> | undefined) {
    if (article?.status !== 2) return
    if (article.kind === 'class') this.notifyFollowers(article)
    else this.notifyRequiredReaders(article)
  }

  /** Sends notices, except to people who have already been notified of this article. */
  private notifyOnce({ id, companyId }: Stored<Article>, notices: { to: string[]; data: object }[]) {
    const { chat } = this.services
    const { notifiedReaders } = this.articles
    const key = `told ${id}`
    const notifiedIds = new Set(splitIds(notifiedReaders.get(key)?.userIds ?? ''))
    for (const { to, data } of notices) {
      const newIds = to.filter(userId => !notifiedIds.has(userId))
      if (!newIds.length) continue
      chat.notify({ to: newIds, description: 'must', data })
      for (const userId of newIds) notifiedIds.add(userId)
    }
    const userIds = [...notifiedIds].join()
    if (!notifiedReaders.change(key, { userIds })) notifiedReaders.insert({ userIds }, { companyId }, key)
  }

  private notifyRequiredReaders(article: Stored<Article>) {
    const { id, title, mustRead, mustComment } = article
    const notice = (must: string, info: string) => {
      const to = this.readersAmong(article, splitIds(must))
      return { to, data: { info, title, repositoryId: id } }
    }
    this.notifyOnce(article, [
      notice(mustComment, `请阅读并评论《${title}》`),
      notice(mustRead, `请阅读《${title}》`),
    ])
  }

  /** Returns those users who may read the article, without its author, who needs no reminder. */
  private readersAmong(
    { scope, companyId, createId, readers, departments }: Stored<Article>,
    userIds: string[],
  ) {
    const chosen = new Set(scope === 2 ? splitIds(readers) : userIds)
    const deptId =
      scope === 4 ? [...this.withSubdepartments(companyId, splitIds(departments)).all] : undefined
    const id = userIds.filter(userId => chosen.has(userId) && userId !== createId)
    return this.services.people.accounts.ids({
      companyId,
      where: { id, deptId, gone: false, visitor: false },
    })
  }

  /** Tells the author's followers about a university class that they may see. */
  private notifyFollowers(article: Stored<Article>) {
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
    this.notifyOnce(article, [
      {
        to: people.accounts.ids({ where: { id: followers, gone: false, ...where } }),
        data: { msgType: 'UNIVERSITY_UPDATE', userName, title, universityId: id },
      },
    ])
  }

  // ---- The user's own articles

  private findOwn({ userId }: SessionUser, id: string) {
    const article = this.records.get(id)
    if (!article || keeperOf(article) !== userId) throw notOwn()
    return article
  }

  /** Refuses the whole batch if one article isn't the user's own. */
  private findOwnBatch({ userId }: SessionUser, ids: string[]) {
    const articles = this.records.pluck(['kind', 'status'], {
      where: { id: ids },
      any: [{ keeper: userId }, { createId: userId, keeper: null }],
    })
    if (articles.length !== ids.length) throw notOwn()
    return articles
  }

  /** Changes to one article of a batch. "up" publishes it again, "down" withdraws it. */
  private readonly batchSteps = {
    up: (id: string) => this.changeStatus(id, 3, 2),
    down: (id: string) => this.changeStatus(id, 2, 3),
    share: (id: string) => {
      const article = this.records.get(id)
      if (article) this.records.change(article, { scope: 1, places: article.companyId })
    },
    remove: (id: string) => {
      this.records.remove(id)
      this.articles.removeRelated(id)
    },
  }

  /** Leaves out articles that the author has edited before the job runs: these have to be audited again. */
  private changeStatus(id: string, from: 2 | 3, status: 2 | 3) {
    const article = this.records.get(id)
    if (article?.status === from) this.records.change(article, { status })
  }

  /** Changing a hundred long articles takes half a second, so jobs change large batches between other requests. */
  private runBatch(step: keyof typeof this.batchSteps, articles: { id: string }[]) {
    const ids = articles.map(({ id }) => id)
    if (this.records.canChangeAtOnce(ids)) ids.forEach(this.batchSteps[step])
    else
      this.services.jobQueue.enqueueAll(
        batchJob,
        ids.map(id => `${step} ${id}`),
      )
  }

  putOnShelf(user: SessionUser, ids: string[]) {
    const articles = this.findOwnBatch(user, ids)
    if (articles.some(({ status }) => status !== 3)) throw new Refused('只有已下架的内容可以上架')
    this.runBatch('up', articles)
  }

  takeOffShelf(user: SessionUser, ids: string[]) {
    const articles = this.findOwnBatch(user, ids)
    if (articles.some(({ status }) => status !== 2)) throw new Refused('只有已上架的内容可以下架')
    this.runBatch('down', articles)
  }

  share(user: SessionUser, ids: string[]) {
    const articles = this.findOwnBatch(user, ids)
    if (articles.some(({ status, kind }) => status === 0 || kind === 'class'))
      throw new Refused('草稿不能共享')
    this.runBatch(
      'share',
      articles.filter(({ kind }) => kind === 'article'),
    )
  }

  /** After saving a university class, phones send its readers again in this request. */
  setReaders(user: SessionUser, id: string, scope: 1 | 2 | 3, authorizedUser: string[]) {
    const article = this.findOwn(user, id)
    if (article.kind !== 'class') throw new Refused('该内容不存在')
    if (article.status === 0) return
    const form: AudienceForm = {
      status: 2,
      scope,
      authorizedUser,
      deptCode: [],
      mustRead: [],
      mustComment: [],
    }
    this.records.change(article, this.toAudience(user, 'class', form))
    this.scheduleNotices(id)
  }

  remove(user: SessionUser, ids: string[]) {
    this.runBatch('remove', this.findOwnBatch(user, ids))
  }
}

export const publishingOf = defineDomain(services => new Publishing(services, articlesOf(services)))
