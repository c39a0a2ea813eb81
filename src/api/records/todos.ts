import type { CommentItem } from './comments'

/** Request to save a to-do (type 1) or a quick note (2). Files are JSON text. */
export interface TodoForm {
  content: string
  description: string
  /** `userId` of the sender. */
  sender: string
  /** `userId`s of the receivers, joined by ",". */
  reciever?: string
  demandStartTime: string
  demandEndTime: string
  /** A code of the dictionary "job_tag". */
  tag: string
  schedule: number
  voucher: string
  document: string
  /** 2: has files that can be opened online. */
  contentType?: number
  type?: number
}

/** 1 not begun, 2 underway, 3 to be reviewed, 4 cancelled, 5 overdue, 6 reviewed. */
export type TodoStatus = 1 | 2 | 3 | 4 | 5 | 6

/** A to-do with the status, progress and scores of one receiver. */
export interface TodoDetails extends TodoForm {
  jobId: string
  senderName: string
  senderIcon: string
  status: TodoStatus
  /** Shortened to the first 50 receivers, the one described here and the signed-in user. Complete for quick notes. */
  userList: { userId: string; nickName: string; avatar: string }[]
  recieverCount: number
  /** From 0 to 5, set by the sender's review. */
  score: number
  qualityScore: number
  speedScore: number
  accomplishExplain: string
  commentInfo: CommentItem[]
}

/** One receiver's part of a to-do. */
export interface AgencyJobReceiver {
  jobId: string
  reciever: string
  recieverName: string
  recieverAvatar: string
  status: TodoStatus
  schedule: number
  /** 1: marked as a key item. */
  isEmphasis?: number
  replyExplain?: string
  priority?: number
}

/** An entry in a list of to-dos and quick notes. */
export interface AgencyJobItem {
  id: string
  content: string
  description?: string
  tag?: string
  imGroup?: string
  sender: string
  senderName: string
  senderAvatar: string
  type: 1 | 2
  contentType: 1 | 2
  /** `userId`s of the receivers, joined by ",". Only for quick notes. */
  reciever?: string
  /** Files, as JSON text. */
  document: string | null
  demandStartTime: string
  demandEndTime: string
  /** Elapsed part of the time, in percent. */
  timeSchedule: number | null
  /** The `jobId`s of all receivers, or only the to-do's `id` if `agencyJobMergeVos` leaves out some. */
  jobIds: string[]
  /** Shortened to the first 50 receivers and the signed-in user. Complete for quick notes. */
  agencyJobMergeVos: AgencyJobReceiver[]
  recieverCount: number
  /** All different statuses of the receivers. */
  statuses: TodoStatus[]
}

export interface TodoCounts {
  noStarted: number
  inProgress: number
  completed: number
  overdue: number
}
