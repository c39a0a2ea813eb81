import { h } from 'vue'
import { getDate, dateFormats } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { accent, noticeCard, type CardLine } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'
import { useSignedIn } from '@/stores/signedIn'
import { openDay } from './openDay'
import PinIcon from '~icons/tabler/map-pin'

interface Attendance {
  adReminderType?: number | string
  userId?: string
  userIds?: string
  nickName?: string
  nickNames?: string
  attendanceDate?: string | number
  attendanceTime?: string
  clockInTime?: string
  lateArrivalTime?: number
  earlyLeaveTime?: number
  lackOfCardsTime?: number
  /** 1: start of work, 2: end. */
  checkinType?: number | string
  location?: string
}

const headlines = ['迟到提醒', '早退提醒', '缺勤提醒', '缺卡提醒', '异常提醒', '正常提醒', '打卡提醒']

const isOwn = ({ userId, userIds }: Attendance) =>
  String(userId || userIds || '')
    .split(',')
    .includes(useSignedIn().user?.userId ?? '-')

function reminderLines(info: Attendance): CardLine[] {
  const name = isOwn(info) ? '您' : info.nickNames || info.nickName
  const minutes = (count?: number) => accent([count, '分钟'])
  const due = ['考勤时间：', accent(info.attendanceTime)]
  const clocked = ['打卡时间：', accent(info.clockInTime)]
  const times = h('div', { class: 'ends' }, [h('span', clocked), h('span', due)])
  const askForReason = '请尽快补充相关信息或提交请假申请，以确保考勤记录完整！'
  const isClockIn = Number(info.checkinType) === 1
  switch (Number(info.adReminderType)) {
    case 1: {
      const advice = '，记得及时调整作息，以确保工作效率和团队协作不受影响！'
      return [[name, '今天迟到了', minutes(info.lateArrivalTime), advice], times]
    }
    case 2: {
      const advice = '，请注意提前通知相关人员，并确保您的工作任务得以妥善处理！'
      return [[name, '今天早退了', minutes(info.earlyLeaveTime), advice], times]
    }
    case 3: {
      const day = info.attendanceDate && dateFormats(info.attendanceDate).yyMMdd
      return [[accent(day), '系统未检测到', name, '的出勤记录，', askForReason]]
    }
    case 4: {
      const part = Number(info.checkinType) === 2 ? '下班' : '上班'
      const since = minutes(info.lackOfCardsTime)
      return [['已经', part, since, '系统未检测到', name, '的打卡信息，', askForReason]]
    }
    case 5: {
      const advice = '今日的出勤地点有异常，请核实是否存在特殊情况，并及时与上级沟通！'
      return [
        ['系统检测到', name, advice],
        [h(PinIcon), ' ', accent(info.location || '-')],
      ]
    }
    case 6:
      return ['恭喜！今日您的出勤状态良好，保持这样的表现对于团队的稳定运作至关重要。', times]
    case 7:
      return [isClockIn ? '就要上班了，请记得打卡哟！' : '下班了！今天工作辛苦了，请记得打卡哟！', due]
  }
  return []
}

const attendanceCard = noticeCard<Attendance>(info => ({
  headline: headlines[Number(info.adReminderType) - 1],
  lines: reminderLines(info),
  footer: '系统自动提醒',
  // The calendar only shows the user's own days.
  tap: info.attendanceDate && isOwn(info) ? () => openDay(getDate(info.attendanceDate!)) : undefined,
}))

const scheduleCard = noticeCard<{ sectionName?: string; reminderScheduleMonth?: number }>(
  ({ sectionName, reminderScheduleMonth }) => ({
    lines: [
      `排班提醒！考勤组：${sectionName || '-'}，${reminderScheduleMonth || '-'}月待你排班！`,
      '如已排班请忽略！',
    ],
    footer: '系统自动提醒',
    tap: () => toast('请在电脑端进行排班'),
  }),
)

export const chat: ChatExtension = {
  cards: { attendanceReminder: attendanceCard, scheduleReminder: scheduleCard },
}
