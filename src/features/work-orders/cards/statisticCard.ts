import { dateOrDashes } from '@/app/formatting/dates'
import { accent, danger, noticeCard } from '@/features/chat/cards/noticeCard'

interface Statistic {
  msgType?: number
  type?: number
  createNum?: number
  actualCreateNum?: number
  doneNum?: number
  actualDoneNum?: number
  createTime?: string
}

/** Numbers of work orders in a week or month. */
export const statisticCard = noticeCard<Statistic>(info => ({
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
    ['发送时间：', dateOrDashes(info.createTime, true)],
  ],
  footer: '工单系统提醒',
}))
