export interface Meeting {
  meetingId: string
  meetingName: string
  /** 1: planned. */
  meetingType: number
  status: number
  /** Minutes before the start. */
  reminderStartTime?: number
  attachmentText?: string
  participatesList?: { userId: string; userName: string }[]
}
