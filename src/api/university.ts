import { articleLoader } from './knowledge'
import type { Id, Page } from './records/common'
import type { Viewer } from './records/knowledge'
import type {
  ArticlePermissions,
  ClassCounts,
  Expert,
  Industry,
  UniversityArticle,
  UniversityType,
} from './records/university'
import { del, get, path, post, put } from './request'

export const getUniversityListApi = (form: object) =>
  post<Page<UniversityArticle> & { unreadCount: number }>('/university/queryList', form)
export const getTitleListApi = (form: object) => post<string[]>('/university/getTitleList', form)
export const getDetailsApi = articleLoader<UniversityArticle>('/university/getInfoById')
/** The tree of lesson types. `isShield` 0 also asks for hidden types, but the server has none. */
export const getUniversityTypeTreeApi = ({ isShield }: { isShield?: Id } = {}) =>
  get<UniversityType[]>(path('/university/universityTypeTree', String(isShield) === '0' ? 0 : 1))
export const getIndustryListApi = (query: { industryCode?: Id } = {}) =>
  get<Industry[]>('/university/universityTypeIndustryTree', query)

/** Returns the lesson's id. */
export const addUniversityArticleApi = (article: object) => post<string>('/university/addUniversity', article)
export const addUniversityApi = addUniversityArticleApi
export const editUniversityArticleApi = (article: object) => put<string>('/university/updUniversity', article)
export const universityPermissionsEditApi = (permissions: ArticlePermissions) =>
  post('/university/universityPermissionsEdit', permissions)
export const batchOnShelfApi = (ids: Id | Id[]) => put(path('/university/batchLaunch', ids))
export const batchOffShelfApi = (ids: Id | Id[]) => put(path('/university/bulkOffShelves', ids))
export const deleteUniversityApi = (ids: Id | Id[]) => del(path('/university/delUniversity', ids))

export const getMyPublishListApi = (form: object) =>
  post<Page<UniversityArticle>>('/university/pageMyPost', form)
export const getPublishCountApi = (query: { userId: Id }) =>
  get<ClassCounts>('/university/myPostTotal', query)

/** Returns how many users have the lesson as a favourite. */
export const addCollectionApi = (id: Id) => post<number>(path('/university/addCollect', id))
export const cancelCollectionApi = (id: Id) => del<number>(path('/university/cancelCollect', id))
export const getCollectionApi = (id: Id) => get<Viewer[]>(path('/university/collectUserInfo', id))

// Experts

export const getExpertListApi = (form: object) =>
  post<Page<Expert>>('/universityExpert/queryExpertList', form)
export const queryConcernListApi = (query: object) =>
  get<Page<Expert>>('/universityExpert/queryConcernList', query)
export const expertFollowApi = (follow: { userId: Id; beFollowedUserId: Id }) =>
  post('/universityExpert/concern', follow)
export const expertCancelFollowApi = (follow: { userId: Id; beFollowedUserId: Id }) =>
  post('/universityExpert/cancelConcern', follow)
export const queryExpertUserApi = ({ userId }: { userId: Id }) =>
  post<Expert | null>(`/universityExpert/queryExpertUser?userId=${encodeURIComponent(userId)}`)
export const expertUserEditApi = (expert: object) => post('/universityExpert/expertUserEdit', expert)
export const initExpertUserApi = (expert: object = {}) => post('/universityExpert/expertUserAdd', expert)
