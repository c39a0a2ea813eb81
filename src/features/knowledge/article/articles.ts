import {
  getCollectUserList,
  getKnowledgeDetails,
  getKnowledgeLog,
  getSpaceKnowledgeDetails,
  knowledgeCollect,
  knowledgeUncollect,
} from '@/api/knowledge'
import type { Id } from '@/api/records/common'
import type { ArticleRevision, KnowledgeArticle, Viewer } from '@/api/records/knowledge'
import type { UniversityArticle } from '@/api/records/university'
import type { ServerResponse } from '@/api/request'
import { addCollectionApi, cancelCollectionApi, getCollectionApi, getDetailsApi } from '@/api/university'
import { fileAddress } from '@/components/files/attachments'
import { serverConfig } from '@/platform/settings'

/** An article of the knowledge base or of one of its spaces, or a class of the university. */
export type AnyArticle = KnowledgeArticle | UniversityArticle

type Answer<Data> = Promise<ServerResponse<Data> | undefined>

/** What is done differently with each kind of article. */
export interface ArticleKind {
  detailsPage: string
  publishPage: string
  /** What likes and comments call it. */
  likeType: 2 | 3
  commentType: 1 | 8
  /** Whether the user's rights in the knowledge base hold here. Without them everything is allowed. */
  hasPermissions: boolean
  load: (id: Id, seconds: number, options?: { quiet?: boolean; sharing?: boolean }) => Answer<AnyArticle>
  getLog?: (id: Id) => Answer<ArticleRevision[]>
  collect: (id: Id) => Answer<number>
  uncollect: (id: Id) => Answer<number>
  getCollectors: (id: Id) => Answer<Viewer[]>
}

const knowledge: ArticleKind = {
  detailsPage: '/knowledge_packages/knowledge/details',
  publishPage: '/knowledge_packages/knowledge/publish',
  likeType: 2,
  commentType: 1,
  hasPermissions: true,
  load: getKnowledgeDetails,
  getLog: getKnowledgeLog,
  collect: knowledgeCollect,
  uncollect: knowledgeUncollect,
  getCollectors: getCollectUserList,
}

const space: ArticleKind = {
  ...knowledge,
  detailsPage: '/subPackages/spaceKnowledge/details',
  publishPage: '/subPackages/spaceKnowledge/publish',
  load: getSpaceKnowledgeDetails,
}

const university: ArticleKind = {
  detailsPage: '/subPackages/university/classroom/details',
  publishPage: '/subPackages/university/classroom/publish',
  likeType: 3,
  commentType: 8,
  hasPermissions: false,
  load: getDetailsApi,
  collect: addCollectionApi,
  uncollect: cancelCollectionApi,
  getCollectors: getCollectionApi,
}

export const articleKinds = { knowledge, space, university }

export const isClass = (article: AnyArticle): article is UniversityArticle => 'universityId' in article

export function kindOf(article: AnyArticle) {
  if (isClass(article)) return university
  return article.spaceId ? space : knowledge
}

export const idOf = (article: AnyArticle) => (isClass(article) ? article.universityId : article.repositoryId)

/** The latest of those who have read it. */
export const readersOf = (article: AnyArticle): Viewer[] =>
  (isClass(article) ? article.universityViewBo : article.trepositoryViewBo) ?? []

/** What the article's own pages are opened with. */
export const queryOf = (article: AnyArticle) => ({
  id: idOf(article),
  ...(!isClass(article) && article.spaceId && { spaceId: article.spaceId }),
})

/** "1": the text is HTML. The university's records may say so with an empty character. */
export const isRichText = ({ ctype }: Pick<AnyArticle, 'ctype'>) => ['1', '\0'].includes(String(ctype))

/** From the top of the type tree down. */
export const typePath = ({ typeName }: Pick<AnyArticle, 'typeName'>) => (typeName ?? '').replaceAll(',', '/')

/** The picture that stands for an article; those without a cover share one. */
export const coverOf = ({ surfacePlot }: Pick<AnyArticle, 'surfacePlot'>) =>
  surfacePlot ? fileAddress({ url: surfacePlot }) : `${serverConfig.apiBackUrl}/zhiku.png`

/** The rights in the knowledge base, by their bit in the mask that the server gives. */
export const permissionBits = { shareInside: 0, shareOutside: 1, preview: 2, download: 3, print: 4 }

export const checkPermissions = (mask: number, bit: number) => (mask & (1 << bit)) > 0

export const scopeLabels: Partial<Record<number, string>> = { 1: '共享', 2: '指定', 3: '私有', 4: '部门共享' }
