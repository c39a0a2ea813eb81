import type { Meeting } from '@/api/records/meetings'
import { padZero, dateFormats } from '@/app/formatting/dates'

/** Someone who takes part. */
export type Participant = Meeting['participatesList'][number]

/** A moment as the server sends it, as "03月04日 09:05"; empty when it is none. */
export function formatTime(text: string) {
  const moment = new Date(text.replace('+0800', '+08:00'))
  return Number.isNaN(moment.getTime()) ? '' : dateFormats(moment).zhMMddHHmm
}

/** Seconds as "12:05". */
export const recordingLength = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${padZero(Math.floor(seconds % 60))}`

const states: Record<number, { label: string; color: string }> = {
  0: { label: '未开始', color: '#2279FF' },
  1: { label: '进行中', color: '#FF3B30' },
  2: { label: '已结束', color: '#A9A9A9' },
  3: { label: '录音中', color: '#FF3B30' },
}
export const meetingStatusChip = ({ status }: Pick<Meeting, 'status'>) => states[status]

/** Whether it is still held, or planned. A memo never is. */
export const isOpen = ({ meetingType, status }: Pick<Meeting, 'meetingType' | 'status'>) =>
  meetingType === 1 && status !== 2
