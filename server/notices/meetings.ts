import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const meeting = recordOf<{ participants: string[] }>('meeting', ({ participants }) =>
    participants.includes(receiver.userId),
  )
  const about = { meetingId: meeting?.id ?? 'missing', createBy: sender.nickName }
  return {
    meeting_remind: [
      { ...about, meetingName: '2.2 版本排期', stime: '2025-03-07 09:05:00' },
      { ...about, meetingName: '快速会议' },
    ],
  }
}
