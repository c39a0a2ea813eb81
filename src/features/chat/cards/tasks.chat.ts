import { formatTimer } from '@/app/dates'
import { openPage } from '@/app/pageStack'
import type { ChatExtension } from '../extensions'
import { accent, danger, noticeCard } from './notice'

interface Task {
  id: string
  hint?: string
  /** Tells of what is to be done; without it, of who has to do it. */
  newsType?: number | string
  type?: number | string
  receiver?: string
  sender?: string
  time?: string
  desc?: string
  content?: string
  info?: string
}

const taskCard = noticeCard<Task>(
  ({ id, hint, newsType, type, receiver, sender, time, desc, content, info }) => ({
    headline: danger(['提示：', hint]),
    lines: newsType
      ? [['内容：', content], ['要求时间：', time], info]
      : [
          Number(type) === 1 ? ['负责人：', receiver] : ['发起人：', sender],
          ['要求时间：', time],
          ['备注：', desc],
          info,
        ],
    footer: newsType && '系统自动提醒',
    tap: () => openPage('/subPackages/Work-order/details', { id }),
  }),
)

interface Statistic {
  msgType?: number
  type?: number
  createNum?: number
  actualCreateNum?: number
  doneNum?: number
  actualDoneNum?: number
  createTime?: string
}

const statisticCard = noticeCard<Statistic>(info => ({
  headline: { 1: [accent('工单'), '系统提醒'], 2: '工单 报表统计' }[info.msgType ?? 0],
  lines: [
    info.msgType === 1 && [
      { 2: '本周', 3: '本月' }[info.type ?? 0],
      '工单，计划创建工单数量为',
      accent(info.createNum),
      '，实际完成创建工单为',
      danger(info.actualCreateNum),
      '， 计划完成工单数量为',
      accent(info.doneNum),
      '，实际完成工单数量为',
      danger(info.actualDoneNum),
      '。',
    ],
    info.msgType === 2 && '工单统计详情，请点击查看更多',
    ['发送时间：', formatTimer(info.createTime, true)],
  ],
  footer: '工单系统提醒',
}))

/** Reminders about to-dos and work orders. */
export const chat: ChatExtension = {
  cards: {
    agencyJob_remind: { card: taskCard, label: '[工单提醒]', isReduced: true, preview: '工单系统自动提醒' },
    target_remind: { card: taskCard, label: '[工单提醒]', isReduced: true },
    agencyJob: { label: '[工单提醒]' },
    work_order_sys_remind: { card: statisticCard, preview: '[工单统计]' },
  },
}
