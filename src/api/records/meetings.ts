import type { OrganizationNode } from './people'

export interface MeetingRow {
  meetingId: string
  meetingName: string
  /** 1 meeting, 2 memo. */
  meetingType: 1 | 2
  /** Planned start. For memos, when they were created. */
  stime: string
  /** When participants are reminded, in minutes before the start. */
  reminderStartTime?: number | ''
  /** `userId` of the host; `createBy` is the name. */
  createId: string
  createBy: string
  createTime: string
  /** 0 not begun, 1 underway, 2 ended, 3 being recorded. */
  status: 0 | 1 | 2 | 3
}

export interface Meeting extends MeetingRow {
  /** The participants. Requests have them in `joinPersonList`. */
  participatesList: OrganizationNode[]
  joinPersonList?: OrganizationNode[]
  /** Addresses of the recordings, joined by ",". */
  attachment: string
  /** Transcript of the recordings. */
  attachmentText: string
  /** Whether some recordings are still being transcribed. */
  awaitsWords: boolean
  /** Minutes of the meeting. */
  aiAttachmentText: string
  /** HTML. */
  remark: string
}
