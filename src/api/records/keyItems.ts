import type { AttachmentItem, Id } from './common'

/** Request to create a key item: something that the user marks as important. */
export interface EmphasisForm {
  /** Id of the marked record, if there is one. */
  businessId: Id | null
  content: string
  description: string | null
  isTop: number
  /** A code of the dictionary "keynote_type". */
  label: string
  /** From 0 to 5 stars. */
  priority: number
  /** 1 work order, 2 plan, 3 chat, 4 created by the user. The app sends 4 for messages too. */
  source: number
  sourceInfo: string
  accessory: AttachmentItem[] | null
  /** Kind of the original record, such as "agencyJob", or 1 for a chat message. */
  type?: string | number
  /** Chat accounts of the group's members, if created in a group. Only the creator sees the key item. */
  recievers?: string | string[]
}

export interface KeyItem extends Omit<EmphasisForm, 'accessory'> {
  id: string
  sourceName: string
  /** Files, as JSON text. */
  accessory: string
  /** 1 in progress, 2 done, 3 cancelled. */
  status: 1 | 2 | 3
  createTime: string
}
