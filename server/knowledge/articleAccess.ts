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

/** Bits, from the lowest: sharing in the company, sharing outside; preview, download and print of attachments. */
const allPermissions = 0b11111
const filePermissions = 0b1100

/** Whether everybody with the link may read the article, also outside the company. */
const isPublic = ({ kind, scope, status }: Article) => kind === 'article' && scope === 1 && status === 2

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

  /** Returns the ids by which the `people` index finds articles or university classes. Visitors find no articles. */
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

  /** One bit for each permission, as in `allPermissions`. */
  permissionsOf = ({ userId }: SessionUser) =>
    this.services.people.accounts.get(userId)?.knowledgePermissions ?? allPermissions

  /** Returns the attachments, without their addresses if the user may neither preview nor download them. */
  visibleFiles(user: SessionUser, article: Stored<Article>, accessory: string) {
    const isOwn = keeperOf(article) === user.userId
    const canOpenFiles = article.kind === 'class' || isOwn || this.permissionsOf(user) & filePermissions
    if (canOpenFiles || !accessory) return accessory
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
    const memberships = this.membershipsOf(user, kind)
    return audienceOf(article).some(audienceId => memberships.includes(audienceId))
  }

  /** Whether the user or a colleague is a member of the space. Members may share its articles with their colleagues. */
  isColleagueOfMember({ userId, companyId }: SessionUser, spaceId: string) {
    const { people } = this.services
    const members = this.spaces.get(spaceId)?.members ?? []
    return (
      people.isColleague(userId, companyId) &&
      people.accounts.count({ companyId, where: { id: members, gone: false } }) > 0
    )
  }

  /** Returns an article that the user may read and comment on, or refuses. */
  findReadable(user: SessionUser, id: string) {
    const article = this.articles.get(id)
    if (!article || !this.canRead(user, article)) throw new Refused('该内容不存在或您无权查看')
    return article
  }

  /** Returns the article if everybody with the link may read it, also without an account. */
  findPublic(id: string) {
    const article = this.articles.get(id)
    return article && isPublic(article) ? article : undefined
  }
}
