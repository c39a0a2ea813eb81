import { formatDate } from '@/app/formatting/dates'
import { openPage } from '@/app/navigation/pageStack'
import { noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

interface Meeting {
  meetingId: string
  meetingName?: string
  createBy?: string
  stime?: string | number
}

const meetingCard = noticeCard<Meeting>(({ meetingId, meetingName, createBy, stime }) => ({
  headline: '会议预约',
  lines: [
    ['会议主题:', meetingName],
    ['主持人:', createBy],
    stime && ['会议开始时间:', formatDate(stime, 'MM月DD号 HH:mm')],
  ],
  tap: () => openPage('/subPackages/meeting/meetingDetails', { id: meetingId }),
}))

export const chat: ChatExtension = {
  cards: { meeting_remind: meetingCard },
}
