import type { TodoStatus } from '../../src/api/records/todos'

export interface Review {
  score: number
  qualityScore: number
  speedScore: number
  accomplishExplain: string
}

/** What one receiver has to do with a task. There can be thousands: what nobody has said yet takes no room. */
export interface Job extends Partial<Review> {
  id: string
  reciever: string
  status: TodoStatus
  schedule: number
  voucher?: string
}

export interface Content {
  /** 1 work order, 2 flash note. */
  type: 1 | 2
  /** 2: it has files that can be edited online. */
  contentType: 1 | 2
  content: string
  description: string
  tag: string
  document: string
  /** Flash notes have no times. */
  demandStartTime: string
  demandEndTime: string
}

/** What its owner, the sender, has handed to one or more receivers. */
export interface Todo extends Content {
  /** With this proof begin the jobs that have none of their own. */
  voucher?: string
  jobs: Job[]
  /** How many it has ever had: no other gets the id of one that was deleted. */
  jobCount: number
  /** Who had not got a job yet when an earlier version ended: it gave them to thousands one after the other. */
  waiting?: { reciever: string }[]
}

export type NewTodo = Content & { sender: string; recievers: string[]; voucher: string }

/** The id of a job begins with that of its task. */
export const todoIdOf = (id: string) => id.split('-')[0]

/** What it says to all. */
export const contentOf = (task: Content): Content => ({
  type: task.type,
  contentType: task.contentType,
  content: task.content,
  description: task.description,
  tag: task.tag,
  document: task.document,
  demandStartTime: task.demandStartTime,
  demandEndTime: task.demandEndTime,
})
