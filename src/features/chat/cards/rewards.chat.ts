import { useSignedIn } from '@/stores/signedIn'
import type { ChatExtension } from '../extensions'
import { noticeCard } from './noticeCard'

interface Report {
  type?: number
  status?: number
  senderName?: string
  title?: string
  /** 1: reward, otherwise punishment. */
  dataType?: number | string
  /** 1: person, otherwise department. */
  objectType?: number | string
  receiverUserName?: string
  receiverDeptName?: string
  reason?: string
  pbmCycle?: string
  remarks?: string
}

const verdicts: Record<number, string> = { 1: '待你审核！', 2: '你已通过！', 3: '你已驳回！' }

const reportCard = noticeCard<Report>((info, { message }) => {
  const { type, status, title } = info
  const ofSender = [info.senderName, '发起的奖惩提报 【', title, '】']
  const own = ['你发起的奖惩提报【', title, '】']
  const isReceiver = !!message && message.to === useSignedIn().user?.userCode
  return {
    lines: [
      type === 1 && [...ofSender, ' ', verdicts[status ?? 0]],
      status === 1 && isReceiver && '请登录网页端进行审核！',
      type === 2 && [...own, '已通过！'],
      type === 3 && [...own, '已驳回！'],
      type === 3 && ['驳回原因：', info.reason],
      type === 4 && [...ofSender, '已发布！'],
      type === 4 && ['类型：', Number(info.dataType) === 1 ? '奖励' : '处罚'],
      type === 4 && [
        '奖惩对象：',
        ...(Number(info.objectType) === 1
          ? ['个人-', info.receiverUserName]
          : ['部门-', info.receiverDeptName]),
      ],
      ['复盘周期：', info.pbmCycle],
      ['备注：', info.remarks],
    ],
    footer: '奖惩提报',
  }
})

interface Reminder {
  info?: string
  /** 1: about a work order, otherwise about a target. */
  remindType?: number | string
  newsType?: number
}

const reasons: Record<number, string> = {
  1: '逾期提醒',
  2: '逾期两小时提醒',
  3: '距离结束时间只有20%',
  4: '时间已过了50%',
  5: '提报审核',
}

const reminderCard = noticeCard<Reminder>(({ info, remindType, newsType }) => ({
  lines: [
    info,
    ['提醒类型：', Number(remindType) === 1 ? '工单' : '目标计划'],
    ['消息提醒：', reasons[newsType ?? 0]],
  ],
  footer: '系统自动提醒',
}))

export const chat: ChatExtension = {
  cards: { rulesAndregulations: reportCard, rewards_punishment_remind: reminderCard },
}
