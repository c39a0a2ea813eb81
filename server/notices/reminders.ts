import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }) => {
  const day = {
    attendanceDate: '2025-03-07',
    attendanceTime: '09:00',
    clockInTime: '09:12',
    lateArrivalTime: 12,
    earlyLeaveTime: 25,
    lackOfCardsTime: 30,
    location: '晨光科技园 2 号楼',
  }
  const mine = { ...day, userId: receiver.userId, nickName: receiver.nickName }
  const others = { ...day, userIds: sender.userId, nickNames: sender.nickName }
  return {
    attendanceReminder: [
      ...[1, 2, 3, 4, 5, 6, 7].map(adReminderType => ({ ...mine, adReminderType, checkinType: 1 })),
      { ...others, adReminderType: '3' },
      { ...others, adReminderType: '4', checkinType: '2' },
      { ...mine, adReminderType: 7, checkinType: 2 },
    ],
    scheduleReminder: [{ sectionName: '客户端组', reminderScheduleMonth: 4 }, {}],
    periodic_task_reminded: [
      { content: '<p>更新<b>演示环境</b>的数据</p>', linkUrl: '/work_order_packages/list/index' },
      { content: '核对考勤', linkUrl: 'https://example.com/attendance' },
      { content: '给绿植浇水' },
    ],
  }
}
