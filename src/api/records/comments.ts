import type { AttachmentItem, Id } from './common'

/** Letters. */
export const longestComment = 2000

export interface CommentItem {
  id: string
  commentator: string
  /** Their chat account. */
  commentatorCode: string
  commentatorName: string
  commentIcon: string
  commentPost?: string
  /** Administrators can delete what they wrote. */
  hasLeft?: boolean
  commentTime: string
  content: string
  /** Of a reply to a reply: whom it answers. */
  answeredName?: string
  voucherInfo?: (AttachmentItem & { id: string })[]
  /** The replies. */
  commentDetailInfo?: CommentItem[]
}

export interface CommentReplyForm {
  businessId?: Id
  /** The comment that is answered. */
  parentId?: Id
  type: number
  content: string
  voucher: AttachmentItem[]
}
