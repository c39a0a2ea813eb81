import type { CommentItem } from './comments'

/** A to-do (type 1) or a flash note (type 2) as its form sends it. Its files are JSON text. */
export interface TodoForm {
  content: string
  description: string
  /** The `userId` of who hands it out. */
  sender: string
  /** The `userId` of each receiver, joined by ",". */
  reciever?: string
  demandStartTime: string
  demandEndTime: string
  /** A code of the dictionary "job_tag". */
  tag: string
  schedule: number
  voucher: string
  document: string
  /** 2: its files can be edited online. */
  contentType?: number
  type?: number
}

/** 1 not begun, 2 underway, 3 to be reviewed, 4 cancelled, 5 overdue, 6 reviewed. */
export type TodoStatus = 1 | 2 | 3 | 4 | 5 | 6

/** One receiver's job with all that belongs to it. */
export interface TodoDetails extends TodoForm {
  jobId: string
  senderName: string
  senderIcon: string
  status: TodoStatus
  /** The first 50 receivers, this one and the viewer. */
  userList: { userId: string; nickName: string; avatar: string }[]
  recieverCount: number
  /** Given by the sender in the review, 0 to 5. */
  score: number
  qualityScore: number
  speedScore: number
  accomplishExplain: string
  commentInfo: CommentItem[]
}

/** One receiver's job in a list. */
export interface AgencyJobReceiver {
  jobId: string
  reciever: string
  recieverName: string
  recieverAvatar: string
  status: TodoStatus
  schedule: number
  /** 1: is a key item. */
  isEmphasis?: number
  replyExplain?: string
  priority?: number
}

/** What one sender handed to one or more receivers at once. */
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
  /** Of a flash note: the `userId` of each receiver, joined by ",". */
  reciever?: string
  /** JSON text of the attached files. */
  document: string | null
  demandStartTime: string
  demandEndTime: string
  /** How much of the time has passed, in percent. */
  timeSchedule: number | null
  /** Of all receivers; the to-do's own `id` stands for more than 50. */
  jobIds: string[]
  /** The first 50 receivers and the viewer. */
  agencyJobMergeVos: AgencyJobReceiver[]
  recieverCount: number
  /** How far the receivers are, each status once. */
  statuses: TodoStatus[]
}

export interface TodoCounts {
  noStarted: number
  inProgress: number
  completed: number
  overdue: number
}
