import type { AttachmentItem, Id } from './common'

/** Marks a business record as a key item. */
export interface EmphasisForm {
  /** The record it was made from. */
  businessId: Id | null
  content: string
  description: string | null
  isTop: number
  /** A code of the dictionary "keynote_type". */
  label: string
  /** 0 to 5 stars. */
  priority: number
  /** 1 work order, 2 plan, 3 chat, 4 the user's own. */
  source: number
  sourceInfo: string
  accessory: AttachmentItem[] | null
  /** The kind of the record, such as "agencyJob"; 1 for a chat's message. */
  type?: string | number
  /** The chat accounts of the group it comes from. They don't get it. */
  recievers?: string | string[]
}

export interface KeyItem extends Omit<EmphasisForm, 'accessory'> {
  id: string
  sourceName: string
  /** JSON text of the attached files. */
  accessory: string
  /** 1 in progress, 2 done, 3 cancelled. */
  status: 1 | 2 | 3
  createTime: string
}
