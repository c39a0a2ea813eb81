import type { ChatExtension } from '../extensions'
import { accent, noticeCard, price, type CardLine } from './noticeCard'

interface PerformanceSheet {
  /** 1 and 4: review of the sheet's content, 2: review of its scores, 3: the scores are ready for review. */
  operationType?: number
  status?: number
  createName?: string
  examinerName?: string
  assessmentCycle?: string
  rejectContent?: string
}

const contentStates: Record<number, string> = { 1: '待你审核！', 2: '已通过，待你评分！', 3: '已驳回！' }
const scoreStates: Record<number, string> = { 2: '已通过，待你查看！', 3: '已驳回，请重新评分！' }

function sheetText({ operationType, status = 0 }: PerformanceSheet) {
  switch (operationType) {
    case 1:
      return ` 绩效单内容审核${contentStates[status] ?? '待你重新审核！'}`
    case 2:
      return ` 绩效单评分审核${scoreStates[status] ?? '请你评分！'}`
    case 3:
      return ' 绩效单已评分，请你审核评分！'
    case 4:
      return ' 绩效单请你内容审核！'
  }
}

const sheetCard = noticeCard<PerformanceSheet>(info => {
  const text = sheetText(info)
  return {
    lines: [
      text && [info.createName, ' 发起的 ', info.examinerName, '-', info.assessmentCycle, text],
      info.status === 3 && ['驳回原因：', info.rejectContent],
    ],
    footer: '绩效单审核',
  }
})

interface PerformanceTalk {
  replayTime?: string
  oldReplayTime?: string
  interviewTime?: string
  oldInterviewTime?: string
  pbmCycle?: string
  remarks?: string
  status?: number
}

/** The time of a talk, and the previous one if it has changed. */
const talkTimeLines = (name: string, time?: string, previousTime?: string): CardLine[] =>
  previousTime
    ? [`${name}时间已更改 !`, [`原${name}时间：`, previousTime], [`更改${name}时间：`, time]]
    : [[`${name}时间：`, time]]

const reviewCard = noticeCard<PerformanceTalk>(({ replayTime, pbmCycle, remarks, status }) => ({
  headline: '绩效复盘预约通知',
  lines: [
    ...talkTimeLines('复盘', replayTime),
    ['复盘周期：', pbmCycle],
    ['备注：', remarks],
    { 1: '待确认，请登录网页端确认', 2: '已确认复盘' }[status ?? 0],
  ],
  footer: '绩效复盘',
}))

const reviewAnswerCard = noticeCard<PerformanceTalk>(
  ({ replayTime, oldReplayTime, pbmCycle, remarks, status }) => ({
    headline: `绩效复盘已${status === 2 ? '确认' : '取消'}！`,
    lines: [
      ...talkTimeLines('复盘', replayTime, status === 2 ? oldReplayTime : undefined),
      ['绩效周期：', pbmCycle],
      ['备注：', remarks],
    ],
    footer: '绩效复盘',
  }),
)

const interviewCard = noticeCard<PerformanceTalk>(({ interviewTime, pbmCycle, remarks, status }) => ({
  headline: '绩效面谈预约通知',
  lines: [
    ...talkTimeLines('面谈', interviewTime),
    ['绩效周期：', pbmCycle],
    ['备注：', remarks],
    { 1: '待确认，请登录网页端确认', 2: '已确认面谈' }[status ?? 0],
  ],
  footer: '绩效面谈',
}))

const interviewAnswerCard = noticeCard<PerformanceTalk>(
  ({ interviewTime, oldInterviewTime, pbmCycle, remarks }) => ({
    headline: '绩效面谈已确认！',
    lines: [
      ...talkTimeLines('面谈', interviewTime, oldInterviewTime),
      ['绩效周期：', pbmCycle],
      ['备注：', remarks],
    ],
    footer: '绩效面谈',
  }),
)

const participantCard = noticeCard<{ createBy?: string; userName?: string; type?: number; time?: string }>(
  ({ createBy, userName, type, time }) => ({
    lines: [
      [createBy, '创建了', userName, '的', type === 1 ? '绩效面谈' : '绩效复盘', '邀请你参与！'],
      ['会议时间：', time],
    ],
    footer: '绩效通知',
  }),
)

const offerCard = noticeCard<{ senderName?: string; sampleName?: string; offer?: number | string }>(
  ({ senderName, sampleName, offer }) => ({
    lines: [[senderName, '对', accent([sampleName, '样品发起了报价￥']), price(offer), '元']],
    footer: '样品报价',
  }),
)

/** Cards for performance reviews and quotations of samples. */
export const chat: ChatExtension = {
  cards: {
    pbmApprove: sheetCard,
    pbmReview: reviewCard,
    pbmReviewConfirm: reviewAnswerCard,
    pbmParticipantNotice: participantCard,
    interview: interviewCard,
    interviewConfirm: interviewAnswerCard,
    offer: offerCard,
  },
}
