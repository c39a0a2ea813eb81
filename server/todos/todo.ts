import type { TodoStatus } from '../../src/api/records/todos'

export interface Review {
  score: number
  qualityScore: number
  speedScore: number
  accomplishExplain: string
}

/** One receiver's part of a to-do. There can be thousands, so optional fields are only stored if they are set. */
export interface Job extends Partial<Review> {
  id: string
  reciever: string
  status: TodoStatus
  schedule: number
  voucher?: string
}

export interface Content {
  /** 1 work order, 2 flash note: a quick note that can become a work order. */
  type: 1 | 2
  /** 2 if there are files that can be edited online. */
  contentType: 1 | 2
  content: string
  description: string
  tag: string
  document: string
  /** Empty for quick notes. */
  demandStartTime: string
  demandEndTime: string
}

/** Sent by its owner to one or more receivers. */
export interface Todo extends Content {
  /** Files that prove the work, for jobs without a `voucher` of their own. */
  voucher?: string
  jobs: Job[]
  /** Counts deleted jobs too, so that no id is used again. */
  jobCount: number
  /** Receivers without a job: an older server version stopped while creating thousands of jobs one by one. */
  waiting?: { reciever: string }[]
}

export type NewTodo = Content & { sender: string; recievers: string[]; voucher: string }

/** The id of a job begins with that of its to-do. */
export const todoIdOf = (id: string) => id.split('-')[0]

/** Returns the fields that all receivers share. */
export const contentOf = (todo: Content): Content => ({
  type: todo.type,
  contentType: todo.contentType,
  content: todo.content,
  description: todo.description,
  tag: todo.tag,
  document: todo.document,
  demandStartTime: todo.demandStartTime,
  demandEndTime: todo.demandEndTime,
})
