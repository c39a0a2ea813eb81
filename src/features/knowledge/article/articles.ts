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

/** An article of the knowledge base, of one of its spaces or of the university, where it is called a class. */
export type AnyArticle = KnowledgeArticle | UniversityArticle

type Answer<Data> = Promise<ServerResponse<Data> | undefined>

/** Differences between the kinds of articles. */
export interface ArticleKind {
  detailsPage: string
  publishPage: string
  /** Numbers for this kind of article in requests for likes and comments. */
  likeType: 2 | 3
  commentType: 1 | 8
  /** Whether the user's permissions in the knowledge base apply. */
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

/** The latest readers. */
export const readersOf = (article: AnyArticle): Viewer[] =>
  (isClass(article) ? article.universityViewBo : article.trepositoryViewBo) ?? []

export const pageQueryOf = (article: AnyArticle) => ({
  id: idOf(article),
  ...(!isClass(article) && article.spaceId && { spaceId: article.spaceId }),
})

/** Whether the text is HTML. Records of the university may have a null character instead of "1". */
export const isRichText = ({ ctype }: Pick<AnyArticle, 'ctype'>) => ['1', '\0'].includes(String(ctype))

/** Names of the type and its parent types, from the top. */
export const typePath = ({ typeName }: Pick<AnyArticle, 'typeName'>) => (typeName ?? '').replaceAll(',', '/')

export const coverOf = ({ surfacePlot }: Pick<AnyArticle, 'surfacePlot'>) =>
  surfacePlot ? fileAddress({ url: surfacePlot }) : `${serverConfig.apiBackUrl}/zhiku.png`

/** Bit positions in the permission mask from the server. */
export const permissionBits = { shareInside: 0, shareOutside: 1, preview: 2, download: 3, print: 4 }

export const checkPermissions = (mask: number, bit: number) => (mask & (1 << bit)) > 0

export const scopeLabels: Partial<Record<number, string>> = { 1: '共享', 2: '指定', 3: '私有', 4: '部门共享' }
