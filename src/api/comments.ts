import type { CommentItem, CommentReplyForm } from './records/comments'
import type { Id } from './records/common'
import { del, get, path, post } from './request'

export const getCommentList = (businessId: Id) =>
  get<CommentItem[]>(path('/comment/v1/getInfoBybusinessId', businessId))
export const commentReply = (comment: CommentReplyForm) => post('/comment/v1/reply', comment)
export const commentDelete = (commentId: Id) => del(path('/comment/v1/remove', commentId))
