import type { Meeting } from '@/api/records/meetings'
import { padZero, dateFormats } from '@/app/formatting/dates'

export type Participant = Meeting['participatesList'][number]

/** Formats a date from the server as "03月04日 09:05". Empty if the date is invalid. */
export function formatTime(text: string) {
  const date = new Date(text.replace('+0800', '+08:00'))
  return Number.isNaN(date.getTime()) ? '' : dateFormats(date).zhMMddHHmm
}

/** Formats seconds as "12:05". */
export const recordingDuration = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${padZero(Math.floor(seconds % 60))}`

const statusChips: Record<number, { label: string; color: string }> = {
  0: { label: '未开始', color: '#2279FF' },
  1: { label: '进行中', color: '#FF3B30' },
  2: { label: '已结束', color: '#A9A9A9' },
  3: { label: '录音中', color: '#FF3B30' },
}
export const meetingStatusChip = ({ status }: Pick<Meeting, 'status'>) => statusChips[status]

/** Whether the meeting is planned or in progress. Memos never are. */
export const isOpen = ({ meetingType, status }: Pick<Meeting, 'meetingType' | 'status'>) =>
  meetingType === 1 && status !== 2
