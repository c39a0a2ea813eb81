import type { AttachmentItem } from '../../src/api/records/common'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../http/responses'
import { Records, type Stored } from '../storage/records'
import type { Services } from '../services'
import { everybody, audienceOf, keeperOf, type Article } from './article'
import { articleKinds } from './articleKinds'
import { spaceRecords } from './spaces'

interface Auditors {
  auditors: string[]
}

/** Sharing in the company and outside; preview, download and print of attached files. */
const everyRight = 0b11111
const rightsToFiles = 0b1100

/** Whoever has its link may read it, also from outside of the company. */
const isPublic = ({ kind, scope, status }: Article) => kind === 'article' && scope === 1 && status === 2

/** Who may read what. Whoever asks is the first argument. */
export class ArticleAccess {
  readonly spaces
  readonly auditors

  constructor(
    private readonly services: Services,
    private readonly articles: Records<Article>,
  ) {
    this.spaces = spaceRecords(services)
    this.auditors = new Records<Auditors>(services.db, 'article-auditors')
    services.access.add('article', {
      find: id => articles.get(id),
      read: (article, user) => isPublic(article) || this.canRead(user, article),
      change: (article, { userId }) => keeperOf(article) === userId,
      comment: (article, user) => this.canRead(user, article),
      readComments: (article, user) => this.canRead(user, article),
      name: ({ kind }) => articleKinds[kind].name,
    })
    services.search.add('智库', {
      records: articles,
      readable: user => [
        ...this.membershipsOf(user, 'article').map(person => ({ people: { person, role: 'article' } })),
        ...this.membershipsOf(user, 'class').map(person => ({ people: { person, role: 'class' } })),
        ...this.spaceIdsOf(user).map(person => ({ people: { person, role: 'space article' } })),
      ],
    })
  }

  /** By which entries of `people` someone finds articles or classes. Visitors find no articles. */
  membershipsOf({ userId, companyId, dept }: SessionUser, kind: 'article' | 'class') {
    const { people } = this.services
    const isColleague = people.isColleague(userId, companyId)
    if (kind === 'class') return isColleague ? [everybody, companyId, userId] : [everybody]
    if (!isColleague) return []
    const departments: string[] = []
    for (let id = dept?.deptId; id; id = people.departments.get(id)?.parentId) departments.push(id)
    return [companyId, ...departments, userId]
  }

  spaceIdsOf = ({ userId }: SessionUser) => this.spaces.ids({ people: { person: userId, role: 'member' } })

  /** What someone may do with articles, one bit for each right. */
  permissionsOf = ({ userId }: SessionUser) =>
    this.services.people.accounts.get(userId)?.knowledgePermissions ?? everyRight

  /** Its attached files. Who may neither look at them nor download them learns their names alone. */
  visibleFiles(user: SessionUser, article: Stored<Article>, accessory: string) {
    const isOwn = keeperOf(article) === user.userId
    const isOpen = article.kind === 'class' || isOwn || this.permissionsOf(user) & rightsToFiles
    if (isOpen || !accessory) return accessory
    const files = JSON.parse(accessory) as AttachmentItem[]
    return JSON.stringify(files.map(({ uid, name, type, size }) => ({ uid, name, type, size })))
  }

  auditorsOf = (companyId: string) => this.auditors.find({ companyId })?.auditors ?? []

  canRead(user: SessionUser, article: Stored<Article>) {
    const { kind, status, createId, companyId, spaceId } = article
    if ([createId, keeperOf(article)].includes(user.userId)) return true
    if (kind !== 'class' && status !== 0 && this.auditorsOf(companyId).includes(user.userId)) return true
    if (status !== 2) return false
    if (kind === 'space article') return this.isColleagueOfMember(user, spaceId)
    const places = this.membershipsOf(user, kind)
    return audienceOf(article).some(finder => places.includes(finder))
  }

  /** A single article of a space opens for the colleagues of its members: these share it. */
  isColleagueOfMember({ userId, companyId }: SessionUser, spaceId: string) {
    const { people } = this.services
    const members = this.spaces.get(spaceId)?.members ?? []
    return (
      people.isColleague(userId, companyId) &&
      people.accounts.count({ companyId, where: { id: members, gone: false } }) > 0
    )
  }

  /** For those it is written for, who may also say something about it. */
  findReadable(user: SessionUser, id: string) {
    const article = this.articles.get(id)
    if (!article || !this.canRead(user, article)) throw new Refused('该内容不存在或您无权查看')
    return article
  }

  /** For whoever has the link, signed in or not. */
  findPublic(id: string) {
    const article = this.articles.get(id)
    return article && isPublic(article) ? article : undefined
  }
}
