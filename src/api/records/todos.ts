/** A to-do or a flash note, as one receiver has it. */
export interface AgencyJobItem {
  jobId: string
  content: string
  status: number
  contentType: number
  /** JSON text of the attached files. */
  voucher?: string
}

/** To-dos of one content with their receivers. */
export interface AgencyJobMerge {
  content: string
  agencyJobMergeVos: AgencyJobItem[]
}

/** How many to-dos stand in each state. */
export interface JobCounts {
  noStarted: number
  inProgress: number
  overdue: number
  [status: string]: number
}
