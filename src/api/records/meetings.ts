import type { OrganizationNode } from './people'

/** A meeting in a list. */
export interface MeetingRow {
  meetingId: string
  meetingName: string
  /** 1 a meeting, 2 a memo. */
  meetingType: 1 | 2
  /** The planned start. */
  stime: string
  /** Minutes before the start at which the participants are reminded. */
  reminderStartTime?: number | ''
  /** The host's `userId` and name. */
  createId: string
  createBy: string
  createTime: string
  /** 0 not begun, 1 underway, 2 ended, 3 a phone is recording. */
  status: 0 | 1 | 2 | 3
}

export interface Meeting extends MeetingRow {
  /** The participants: as the server answers them, and as the app sends them. */
  participatesList: OrganizationNode[]
  joinPersonList?: OrganizationNode[]
  /** Addresses of the recordings, joined by ",". */
  attachment: string
  /** What was said in them. */
  attachmentText: string
  /** The words of some recordings are still to come. */
  awaitsWords: boolean
  /** The minutes. */
  aiAttachmentText: string
  /** HTML. */
  remark: string
}
