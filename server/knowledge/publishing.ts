import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../answers'
import { askedOf, decide, newRound, replaceAuditor, type AuditDecision } from '../audit'
import type { Stored } from '../records'
import { textOfHtml } from '../search'
import { domain, type Services } from '../services'
import { articlesOf, listed, type Article, type Articles } from './articles'
import type { ArticleKind } from './kinds'
import { checkFilled, type ArticleForm } from './requests'

/** Characters of an article's text in lists. */
const beginning = 200

const ofLeaver = 'article of leaving auditor'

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

/** How articles come to the shelf, and who hears of them. Whoever asks is the first argument. */
export class Publishing {
  private readonly records

  constructor(
    private readonly services: Services,
    private readonly articles: Articles,
  ) {
    this.records = articles.records
    services.agenda.on(ofLeaver, subject => {
      const [id, leaver] = subject.split(' ')
      const article = this.records.get(id)
      if (!article) return
      const [successor] = articles.auditorsOf(article.companyId)
      const audit = replaceAuditor(article.audit, leaver, successor)
      this.ask(this.records.change(id, { audit })!, article)
    })
  }

  /** The answer is the article's id. */
  save(user: SessionUser, kind: ArticleKind, form: ArticleForm, { id, spaceId = '' }: Place = {}) {
    const { people, now } = this.services
    const { userId, companyId: company } = user
    if (!people.isColleague(userId, company)) throw new Refused('访客不能发布内容')
    const former = id ? this.own(user, [id])[0] : undefined
    if (former && former.kind !== kind) throw new Refused('该内容不存在')

    const isDraft = form.status === 0
    if (!isDraft) checkFilled(form, kind)
    const types = this.articles.types.path(this.articles.treeOf(user, kind, spaceId), form.typeId)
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
      ...this.audience(user, kind, form),
      status: asks ? 1 : isDraft ? 0 : 2,
      told: former?.told ?? '',
      audit: newRound(
        { rule: 'one', auditors: asks ? this.articles.auditorsOf(company) : [] },
        former?.audit,
      ),
      time: former?.hasBeenPublished ? former.time : now(),
      hasBeenPublished: former?.hasBeenPublished || (kind === 'class' && !isDraft),
    }
    const saved = former
      ? this.records.change(former.id, article)!
      : this.records.insert(article, { company, owner: userId, at: now() })
    if (kind === 'class') this.tellFollowers(saved)
    else {
      const { ctype, typeName, time } = article
      const revision = { title, accessory, ctype, typeName, time, content, articleId: saved.id }
      this.articles.revisions.insert(
        { ...revision, status: isDraft ? 0 : 1 },
        { company, owner: userId, at: now() },
      )
      this.ask(saved, former)
    }
    return saved.id
  }

  /** For whom it is. A draft is the author's, an article of a space the space's. */
  private audience(
    { companyId: company }: SessionUser,
    kind: ArticleKind,
    { status, scope, authorizedUser, deptCode, mustRead, mustComment }: Audience,
  ) {
    const nobody = { readers: '', departments: '', mustRead: '', mustComment: '' }
    if (status === 0) return { ...nobody, scope: 3 }
    if (kind === 'space article') return { ...nobody, scope: 1 }
    const { people } = this.services
    const here = (ids: string[]) =>
      people.accounts.ids({ company, where: { id: ids, gone: false, visitor: false } }).join()
    if (kind === 'class') {
      if (scope === 4) throw new Refused('请选择可见范围')
      const companies = () => people.companies.ids({ where: { id: authorizedUser } }).join()
      const readers = { 1: () => '', 2: companies, 3: () => here(authorizedUser) }[scope]()
      if (scope > 1 && !readers) throw new Refused(scope === 2 ? '请选择可见公司' : '请选择可见个人')
      return { ...nobody, scope, readers }
    }
    const readers = scope === 2 ? here(authorizedUser) : ''
    if (scope === 2 && !readers) throw new Refused('授权用户均已离职，请重新选择')
    const departments = scope === 4 ? people.departments.ids({ company, where: { id: deptCode } }).join() : ''
    if (scope === 4 && !departments) throw new Refused('请选择共享部门')
    const musts = scope === 3 ? nobody : { mustRead: here(mustRead), mustComment: here(mustComment) }
    return { ...musts, scope, readers, departments }
  }

  // ---- The audit

  /** Tells the auditors of an article that has begun to wait for them. */
  private ask({ id, title, audit }: Stored<Article>, former?: Stored<Article>) {
    const known = former ? askedOf(former.audit) : []
    const asked = askedOf(audit).filter(auditor => !known.includes(auditor))
    for (const { userCode } of this.services.people.users(asked))
      this.services.chat.notify({
        to: userCode,
        description: 'knowledgeBaseReview',
        data: JSON.stringify({ repositoryId: id, title: encodeURIComponent(title), status: 1 }),
        text: `智库待审核：${title}`,
      })
  }

  /** One of the auditors decides for all, on what they have read. */
  decide(user: SessionUser, id: string, decision: AuditDecision) {
    const article = this.articles.readable(user, id)
    const audit = decide(article.audit, user.userId, decision)
    // The answer to the first tap was lost.
    if (audit === article.audit) return
    if (decision.decision === 'rejected') return void this.records.change(id, { audit, status: 5 })
    const time = article.hasBeenPublished ? article.time : this.services.now()
    const published = this.records.change(id, { audit, time, status: 2, hasBeenPublished: true })!
    const revision = this.articles.revisions.find({ where: { articleId: id } })
    if (revision) this.articles.revisions.change(revision.id, { status: 2, time })
    this.remind(published)
  }

  /** Without the last auditor the next one up takes over. */
  replaceAuditor(leaver: string) {
    const { people, agenda } = this.services
    const { companyId: company, superiorId = '' } = people.accounts.get(leaver)!
    const held = this.articles.auditors.find({ company })
    if (!held?.auditors.includes(leaver)) return
    const others = held.auditors.filter(auditor => auditor !== leaver)
    const administrator = people.accounts.find({ company, where: { isSysAdmin: true, gone: false } })?.id
    const nextUp = people.isColleague(superiorId, company) ? superiorId : administrator
    this.articles.auditors.change(held.id, { auditors: others.length || !nextUp ? others : [nextUp] })
    const waiting = this.records.ids({ people: { person: leaver, role: 'auditor', state: 'asked' } })
    agenda.forEach(
      ofLeaver,
      waiting.map(id => `${id} ${leaver}`),
    )
  }

  // ---- Who hears of it

  /** Tells each of those who must read or comment on it, once. */
  private remind(article: Stored<Article>) {
    const { id, title, companyId: company, createId } = article
    const { people, chat } = this.services
    const told = new Set([...listed(article.told), createId])
    const [commenters, readers] = [article.mustComment, article.mustRead].map(
      must =>
        new Set(
          this.findersAmong(
            article,
            listed(must).filter(userId => !told.has(userId)),
          ),
        ),
    )
    for (const userId of commenters) readers.delete(userId)
    const tell = (userIds: Set<string>, info: string) =>
      userIds.size &&
      chat.notify({
        to: people.codesOf([...userIds], company),
        description: 'must',
        data: JSON.stringify({ info, title, repositoryId: id }),
        text: info,
      })
    tell(readers, `请阅读《${title}》`)
    tell(commenters, `请阅读并评论《${title}》`)
    if (readers.size + commenters.size)
      this.records.change(id, { told: [...told, ...readers, ...commenters].join() })
  }

  /** Those of many colleagues who may read an article on the shelf. */
  private findersAmong(
    { scope, companyId: company, readers, departments }: Stored<Article>,
    userIds: string[],
  ) {
    const { accounts } = this.services.people
    const chosen = new Set(scope === 2 ? listed(readers) : userIds)
    const deptId = scope === 4 ? this.departmentsFrom(company, listed(departments)) : undefined
    return accounts.ids({
      company,
      where: { id: userIds.filter(userId => chosen.has(userId)), deptId, gone: false, visitor: false },
    })
  }

  private departmentsFrom(company: string, departments: string[]) {
    const found = new Set(departments)
    // Departments are older than those below them.
    for (const { id, parentId = '' } of this.services.people.departments.list({ company, oldestFirst: true }))
      if (found.has(parentId)) found.add(id)
    return [...found]
  }

  /** Tells the followers of a class's author who may see it, each once. */
  private tellFollowers(article: Stored<Article>) {
    const { id, title, scope, status, createId, companyId } = article
    if (status !== 2) return
    const { people, chat } = this.services
    const told = new Set(listed(article.told))
    const readers = listed(article.readers)
    const followers = this.articles.follows.usersOn(createId).filter(userId => !told.has(userId))
    const where = {
      1: {},
      2: { companyId: readers, visitor: false },
      3: { id: followers.filter(userId => readers.includes(userId)) },
    }[scope]
    const news = people.accounts.ids({ where: { id: followers, gone: false, ...where } })
    if (!news.length) return
    const userName = people.accounts.get(createId)!.nickName
    chat.notify({
      to: people.codesOf(news, companyId),
      description: 'must',
      data: JSON.stringify({ msgType: 'UNIVERSITY_UPDATE', userName, title, universityId: id }),
      text: `${userName}发布了《${title}》`,
    })
    this.records.change(id, { told: [...told, ...news].join() })
  }

  // ---- What authors do with their own

  /** A batch holds for all of its articles or for none. */
  private own({ userId }: SessionUser, ids: string[]) {
    const found = this.records.named(ids)
    if (found.length !== ids.length || found.some(({ createId }) => createId !== userId))
      throw new Refused('只能操作自己发布的内容')
    return found
  }

  putOnShelf(user: SessionUser, ids: string[]) {
    if (this.own(user, ids).some(({ status }) => status !== 3)) throw new Refused('只有已下架的内容可以上架')
    for (const id of ids) this.records.change(id, { status: 2 })
  }

  takeOffShelf(user: SessionUser, ids: string[]) {
    if (this.own(user, ids).some(({ status }) => status !== 2)) throw new Refused('只有已上架的内容可以下架')
    for (const id of ids) this.records.change(id, { status: 3 })
  }

  share(user: SessionUser, ids: string[]) {
    if (this.own(user, ids).some(({ status, kind }) => status === 0 || kind === 'class'))
      throw new Refused('草稿不能共享')
    for (const id of ids) this.records.change(id, { scope: 1 })
  }

  /** The permissions request that follows the save of a class says the same once more. */
  setReaders(user: SessionUser, id: string, scope: 1 | 2 | 3, authorizedUser: string[]) {
    const [article] = this.own(user, [id])
    if (article.kind !== 'class') throw new Refused('该内容不存在')
    if (article.status === 0) return
    const form: Audience = { status: 2, scope, authorizedUser, deptCode: [], mustRead: [], mustComment: [] }
    this.tellFollowers(this.records.change(id, this.audience(user, 'class', form))!)
  }

  remove(user: SessionUser, ids: string[]) {
    for (const { id } of this.own(user, ids)) {
      this.records.remove(id)
      this.articles.forget(id)
    }
  }
}

export const publishingOf = domain(services => new Publishing(services, articlesOf(services)))
