import type { CirclePost, CirclePostForm } from './records/circle'
import type { Id, Page } from './records/common'
import type { Viewer } from './records/knowledge'
import { del, get, path, post, request } from './request'

export const addCircle = (circlePost: CirclePostForm) => post('/businessCircle/add', circlePost)
export const getCircleList = (form: object) => post<Page<CirclePost>>('/businessCircle/queryList', form)
/** Loads a post, and reports the seconds of reading since the last call. `quiet`: the user closes the post. */
export const getCircleDetail = (id: Id, viewTime = 0, { quiet = false } = {}) =>
  request<CirclePost>({
    url: path('/businessCircle/getDetailById', id),
    data: viewTime ? { viewTime } : undefined,
    writes: viewTime > 0,
    quiet,
    keepalive: quiet,
  })
export const deleteCircle = (id: Id) => del(path('/businessCircle/delete', id))

// Adding or removing a like or a favourite returns the new count.

export const circleLikeClick = (like: { businessId: Id; userId: Id }) =>
  post<number>('/circleLike/v1/clickop', like)
export const circleUnlike = (postId: Id) => del<number>(path('/circleLike/v1/unlike', postId))
export const getLikeUserInfo = (postId: Id) => get<Viewer[]>(path('/circleLike/v1/likeUserInfo', postId))
export const circleCollectClick = (postId: Id) => post<number>(path('/businessCircle/addCollect', postId))
export const circleUnCollect = (postId: Id) => del<number>(path('/businessCircle/cancelCollect', postId))
export const getCollectUserInfo = (postId: Id) =>
  get<Viewer[]>(path('/businessCircle/collectUserInfo', postId))

/** Tells the server that the user's list of friends in the chat has changed. */
export const syncFriend = (user: { userId: string }) => post('/config/v1/syncFriend', user)
