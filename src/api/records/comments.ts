import type { AttachmentItem, Id } from './common'

export const maxCommentLength = 2000

export interface CommentItem {
  id: string
  commentator: string
  /** The author's chat account. */
  commentatorCode: string
  commentatorName: string
  commentIcon: string
  commentPost?: string
  /** The author's account was closed, so administrators can delete the comment. */
  hasLeft?: boolean
  commentTime: string
  content: string
  /** Name of the person who is answered, in replies to replies. */
  answeredName?: string
  voucherInfo?: (AttachmentItem & { id: string })[]
  /** Replies. */
  commentDetailInfo?: CommentItem[]
}

export interface CommentReplyForm {
  businessId?: Id
  /** The comment that this one replies to. */
  parentId?: Id
  type: number
  content: string
  voucher: AttachmentItem[]
}
