import type { Id, Page } from './records/common'
import type {
  ArticleRevision,
  KnowledgeArticle,
  KnowledgeSpace,
  KnowledgeType,
  OwnArticleCounts,
  SpaceArticle,
  SpaceType,
  Viewer,
} from './records/knowledge'
import { del, get, path, post, put, request } from './request'

/**
 * Returns a function that loads an article and reports how many seconds the user has read it since the last call.
 * `quiet`: the user closes the article. `sharing`: also loads who was chosen as a reader.
 */
export const articleLoader =
  <Record>(address: string) =>
  (id: Id, seconds: Id = 0, { quiet = false, sharing = false } = {}) =>
    request<Record>({
      url: path(address, id, seconds),
      // With `leaves`, the server only stores the reading time and sends no article.
      data: quiet ? { leaves: true } : sharing ? { sharing } : undefined,
      writes: Number(seconds) > 0,
      quiet,
      keepalive: quiet,
    })

export const getKnowledgeType = () => get<KnowledgeType[]>('/repository/v2/repositoryTypeTree')
export const knowledgeTypeSearch = (type: { typeName: string }) =>
  post<KnowledgeType[]>('/repository/v2/repositoryTypeByName', type)
export const knowledgeTitleSearch = (form: object) => post<string[]>('/repository/v2/getTitleList', form)
export const getKnowledgeList = (form: object) =>
  post<Page<KnowledgeArticle> & { unreadCount: number }>('/repository/v2/queryList', form)
export const getKnowledgeDetails = articleLoader<KnowledgeArticle>('/repository/v2/getInfoById')
/** The article's versions that the user may read, latest first. */
export const getKnowledgeLog = (id: Id) =>
  get<ArticleRevision[]>(path('/repository/v2/getHisByRepositoryId', id))
/** `isPermissions` has one bit for each permission. */
export const getKnowledgeQueryPermissions = () =>
  get<{ isPermissions?: number }>('/knowledge-base/v1/queryPermissions')

export const addKnowledge = (article: object) => post<string>('/repository/v2/addRepository', article)
export const editKnowledge = (article: object) => put<string>('/repository/v2/updRepository', article)
export const knowleDelete = (ids: Id | Id[]) => del(path('/repository/v2/delRepository', ids))
export const deteleKnowledge = knowleDelete
export const knowleRacking = (ids: Id | Id[]) => put(path('/repository/v2/batchLaunch', ids))
export const knowleUnShelve = (ids: Id | Id[]) => put(path('/repository/v2/bulkOffShelves', ids))
export const knowleShare = (ids: Id | Id[]) => put(path('/repository/v2/bulkSharing', ids))

export const getMemoList = (form: object) =>
  post<Page<KnowledgeArticle>>('/repository/v2/pageStickyNote', form)
export const getMyReleaseList = (form: object) =>
  post<Page<KnowledgeArticle>>('/repository/v2/pageMyPost', form)
export const getMyReleaseTotal = () => get<OwnArticleCounts>('/repository/v2/myPostTotal')

/** `round` is the version that the auditor has read. Decisions on an older one are refused. */
export const auditPassApi = (id: Id, round?: number) => put(path('/repository/v2/pass', id), { round })
export const auditRejectApi = (audit: { repositoryId: Id; auditRemark: string; round?: number }) =>
  post('/repository/v2/reject', audit)
export const queryAuditInfoListApi = (form: object) =>
  post<KnowledgeArticle[]>('/repository/v2/repositoryAuditRecord', form)

// Adding or removing a like or a favourite returns the new count.

export const knowledgeCollect = (id: Id) => post<number>(path('/repository/v2/addCollect', id))
export const knowledgeUncollect = (id: Id) => del<number>(path('/repository/v2/cancelCollect', id))
export const getCollectUserList = (id: Id) => get<Viewer[]>(path('/repository/v2/collectUserInfo', id))
/** `type` is 2 for articles of the knowledge base, 3 for lessons. */
export const knowledgeLike = (like: { type: 2 | 3; businessId: Id; userId: Id }) =>
  post<number>('/like/v1/clickop', like)
export const knowledgeUnlike = (articleId: Id) => del<number>(path('/like/v1/unlike', articleId))
export const getLikeUserList = (articleId: Id) => get<Viewer[]>(path('/like/v1/likeUserInfo', articleId))

// Knowledge spaces

export const getMySpaecListApi = (query: { pageNum: number; pageSize: number; spaceName?: string }) =>
  get<Page<KnowledgeSpace>>('/smarkSpace/list', query)
export const getMySpaceListApi = (form: object) => post<Page<SpaceArticle>>('/smarkSpace/queryList', form)
export const getMySpaceTyepTree = (spaceId: Id) =>
  get<SpaceType[]>(path('/smarkSpace/spaceTypeTree', spaceId))
export const getMySpaceNameTypeSearch = (type: { typeName: string; spaceId: Id }) =>
  post<SpaceType[]>('/smarkSpace/repositoryTypeByName', type)
export const addSpaceKnowledge = (article: object) => post<string>('/smarkSpace/addRepository', article)
export const editSpaceKnowledge = (article: object) => put<string>('/smarkSpace/updRepository', article)
export const getSpaceKnowledgeDetails = articleLoader<SpaceArticle>('/smarkSpace/getInfoById')
