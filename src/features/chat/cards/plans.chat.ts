import { formatTimer } from '@/app/dates'
import { $t } from '@/app/notices'
import { openPage } from '@/app/pageStack'
import type { ChatExtension } from '../extensions'
import { accent, danger, noticeCard, price, type Line } from './notice'

interface Plan {
  targetPlanId?: string
  title?: string
  tabName?: string
  createByName?: string
  type?: number
  startTime?: string
  endTime?: string
}

const planCard = noticeCard<Plan>(({ targetPlanId, title, tabName, startTime, endTime }) => ({
  headline: ['[', tabName, ']', title],
  lines: [
    ['计划开始时间：', startTime],
    ['计划结束时间：', endTime],
  ],
  tap: () => openPage('/project_management/detailsProject/projectInfo', { id: targetPlanId }),
}))

const planSteps: Record<number, string> = {
  0: '待你审核，请你查看！',
  1: '审核已通过，请你查看！',
  2: '已发布，请你查看！',
  3: '已全部完成，请你复核！',
}

const planStepCard = noticeCard<Plan>(({ createByName, tabName, title, type, startTime, endTime }) => ({
  lines: [
    [createByName, '发起的[', tabName, ']', title, ' ', planSteps[type ?? 4] ?? '复核已通过，请你查看！'],
    ['开始时间：', startTime],
    ['截止时间：', endTime],
  ],
  footer: '目标计划',
}))

const targetSteps: Record<number, { text: string; footer: string } | undefined> = {
  1: { text: '待你查看！', footer: '查看' },
  2: { text: '进度已更新，待你审核！', footer: '审核' },
  3: { text: '已驳回，请重新上传！', footer: '目标计划' },
}

const targetCard = noticeCard<Plan>(({ title, type = 0 }) => {
  const step = targetSteps[type]
  return {
    lines: [step && ['目标计划【', title, '】', step.text]],
    footer: step?.footer ?? ' ',
    tapFooter: () => $t('请在网页端查看'),
  }
})

interface Report {
  title?: string
  dept?: string
  day?: string
  amountUnit?: number
  dailySales?: number
  targetAmount?: number
  planFinishRatio?: string
  timeFinishRatio?: string
  schedulePerUnit?: string
  remainderAvgAmount?: number
  remainderDaysRatio?: string
  remainderDays?: number
  monthSum?: number
  remainderAmount?: number
  remainderRatio?: string
  monthDays?: number
  notUpToStandard?: number
  timeFailureRate?: string
}

/** What stands before and after an amount, by its unit. */
const units: Record<number, [before: string, after: string] | undefined> = {
  1: ['RMB ', ''],
  2: ['$ ', ''],
  3: ['€ ', ''],
  4: ['JPY ', ''],
  5: ['', ' %'],
  6: ['', ' PCS'],
}

const reportCard = noticeCard<Report>(info => {
  const { amountUnit = 0, schedulePerUnit } = info
  const amount = (value?: number) => units[amountUnit]?.join(String(value ?? ''))
  /** Percents and pieces tell of progress, not of sales. */
  const isProgress = amountUnit === 5 || amountUnit === 6
  const isAhead = parseFloat(schedulePerUnit ?? '') > 0
  return {
    headline: [info.title, '每日业绩汇报'],
    lines: [
      ['部门/日期：', info.dept, ' ', info.day],
      [isProgress ? '当日进度：' : '当日销售业绩：', amount(info.dailySales)],
      [isProgress ? '当月目标：' : '销售当月目标：', amount(info.targetAmount)],
      ['目标/时间完成率：', info.planFinishRatio, ' / ', info.timeFinishRatio],
      ['单位时间进度超计：', danger(schedulePerUnit)],
      [isProgress ? '剩余目标平均每天：' : '剩余业绩平均每天：', amount(info.remainderAvgAmount)],
      ['剩余时间：', info.remainderDaysRatio, ' ', info.remainderDays, '天'],
      [isProgress ? '当月已完成进度：' : '当月已完成业绩：', amount(info.monthSum)],
      [
        isProgress ? '剩余进度：' : '剩余业绩：',
        danger(amount(info.remainderAmount)),
        ' 占比：',
        danger(info.remainderRatio),
      ],
      [
        `本月${info.monthDays ?? ''}天， `,
        danger([info.notUpToStandard, '天']),
        '不达标，时间不达标率：',
        danger(info.timeFailureRate),
      ],
      isAhead
        ? '我们可以做的更好，预计本月能够超标完成；我们才是最优秀的'
        : '请全公司同事监督，我们一定加倍努力完成任务！',
    ],
  }
})

const missingReportCard = noticeCard<{ msgType?: number; title?: string; createTime?: string }>(
  ({ msgType, title, createTime }) => ({
    headline: msgType === 1 && [accent(title), '业绩系统提醒'],
    lines: [
      msgType === 1 && ['检测到您还未发送', title, '业绩，请尽快填写'],
      ['发送时间：', formatTimer(createTime, true)],
    ],
    footer: '目标计划系统提醒',
  }),
)

interface Sheet {
  /** 1 its content, 2 its scores, 3 the scores are there, 4 its content anew. */
  operationType?: number
  status?: number
  createName?: string
  examinerName?: string
  assessmentCycle?: string
  rejectContent?: string
}

const contentStates: Record<number, string> = { 1: '待你审核！', 2: '已通过，待你评分！', 3: '已驳回！' }
const scoreStates: Record<number, string> = { 2: '已通过，待你查看！', 3: '已驳回，请重新评分！' }

function sheetText({ operationType, status = 0 }: Sheet) {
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

const sheetCard = noticeCard<Sheet>(info => {
  const text = sheetText(info)
  return {
    lines: [
      text && [info.createName, ' 发起的 ', info.examinerName, '-', info.assessmentCycle, text],
      info.status === 3 && ['驳回原因：', info.rejectContent],
    ],
    footer: '绩效单审核',
  }
})

interface Talk {
  replayTime?: string
  oldReplayTime?: string
  interviewTime?: string
  oldInterviewTime?: string
  pbmCycle?: string
  remarks?: string
  status?: number
}

/** When a talk takes place, and when it was meant to if that has changed. */
const talkTime = (name: string, time?: string, former?: string): Line[] =>
  former
    ? [`${name}时间已更改 !`, [`原${name}时间：`, former], [`更改${name}时间：`, time]]
    : [[`${name}时间：`, time]]

const reviewCard = noticeCard<Talk>(({ replayTime, pbmCycle, remarks, status }) => ({
  headline: '绩效复盘预约通知',
  lines: [
    ...talkTime('复盘', replayTime),
    ['复盘周期：', pbmCycle],
    ['备注：', remarks],
    { 1: '待确认，请登录网页端确认', 2: '已确认复盘' }[status ?? 0],
  ],
  footer: '绩效复盘',
}))

const reviewAnswerCard = noticeCard<Talk>(({ replayTime, oldReplayTime, pbmCycle, remarks, status }) => ({
  headline: `绩效复盘已${status === 2 ? '确认' : '取消'}！`,
  lines: [
    ...talkTime('复盘', replayTime, status === 2 ? oldReplayTime : undefined),
    ['绩效周期：', pbmCycle],
    ['备注：', remarks],
  ],
  footer: '绩效复盘',
}))

const interviewCard = noticeCard<Talk>(({ interviewTime, pbmCycle, remarks, status }) => ({
  headline: '绩效面谈预约通知',
  lines: [
    ...talkTime('面谈', interviewTime),
    ['绩效周期：', pbmCycle],
    ['备注：', remarks],
    { 1: '待确认，请登录网页端确认', 2: '已确认面谈' }[status ?? 0],
  ],
  footer: '绩效面谈',
}))

const interviewAnswerCard = noticeCard<Talk>(({ interviewTime, oldInterviewTime, pbmCycle, remarks }) => ({
  headline: '绩效面谈已确认！',
  lines: [
    ...talkTime('面谈', interviewTime, oldInterviewTime),
    ['绩效周期：', pbmCycle],
    ['备注：', remarks],
  ],
  footer: '绩效面谈',
}))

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

/** Plans, targets and performance. */
export const chat: ChatExtension = {
  cards: {
    plan: { card: planCard, label: '[目标计划]', isReduced: true, preview: '项目管理待你查看' },
    planTips: { card: planStepCard, label: '[目标计划提示]', isReduced: true, preview: '发起了项目计划' },
    newTargetPlan: { card: targetCard, isReduced: true, preview: '[目标计划]' },
    targetPlanReport: { card: reportCard, preview: '[目标进度汇报]' },
    target_plan_sys_remind: { card: missingReportCard, preview: '[目标计划提醒]' },
    pbmApprove: {
      card: sheetCard,
      label: '[绩效单审核]',
      isReduced: true,
      isFixed: true,
      preview: '绩效单待你处理',
    },
    pbmReview: {
      card: reviewCard,
      label: '[绩效复盘]',
      isReduced: true,
      isFixed: true,
      preview: '绩效复盘待你查看',
    },
    pbmReviewConfirm: {
      card: reviewAnswerCard,
      label: '[绩效复盘]',
      isReduced: true,
      isFixed: true,
      preview: '绩效复盘信息',
    },
    pbmParticipantNotice: {
      card: participantCard,
      label: '[绩效通知]',
      isReduced: true,
      isFixed: true,
      preview: '发起了绩效通知',
    },
    interview: {
      card: interviewCard,
      label: '[绩效面谈]',
      isReduced: true,
      isFixed: true,
      preview: '绩效面谈待你查看',
    },
    interviewConfirm: {
      card: interviewAnswerCard,
      label: '[绩效面谈]',
      isReduced: true,
      isFixed: true,
      preview: '绩效面谈待确认',
    },
    offer: { card: offerCard, label: '[报价]', isReduced: true, preview: '发起了样品报价' },
  },
}
