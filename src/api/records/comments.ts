import type { AttachmentItem, Id } from './common'

export interface CommentItem {
  id: string
  commentator: string
  commentatorName: string
  commentIcon: string
  commentTime: string
  content: string
  voucherInfo?: AttachmentItem[]
  /** The replies. */
  commentDetailInfo?: CommentItem[]
}

export interface CommentReplyForm {
  businessId?: Id
  /** The comment that is answered. */
  parentId?: Id
  type: 1
  content: string
  voucher?: string
}
