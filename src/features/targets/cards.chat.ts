import { getv2TargetDetails } from '@/api/targets'
import { dateOrDashes } from '@/app/formatting/dates'
import { hideLoading, showLoading, toast } from '@/app/toasts'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { targetSteps } from '@/chat/noticeKinds'
import { accent, danger, noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

const footers: Record<number, string | undefined> = { 1: '查看', 2: '审核', 3: '目标计划' }

interface Step {
  title?: string
  type?: number
  targetPlanId?: string
}

/** Opens the page for the action that the notice asks for, with the target's current title. */
async function openStep({ type, targetPlanId: id }: Step) {
  if (!id) return toast('请在网页端查看')
  if (type !== 2 && type !== 3) return openPage('/target_packages/newTarget/details/index', { id })
  const page = topPage()
  void showLoading()
  const target = (await getv2TargetDetails(id).finally(hideLoading))?.data
  // The user may have left the page.
  if (!target || page !== topPage()) return
  const { title, amountUnit } = target
  if (type === 3) return openPage('/subPackages/target/index', { title })
  return openPage('/target_packages/newTarget/scheduleList/index', { id, amountUnit, targetPlanTitle: title })
}

const targetCard = noticeCard<Step>(info => {
  const { title, type = 0 } = info
  return {
    lines: [targetSteps[type] && ['目标计划【', title, '】', targetSteps[type]]],
    footer: footers[type] ?? ' ',
    tapFooter: () => openStep(info),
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

/** Text before and after an amount, by unit. */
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
  /** Percentages and pieces measure progress, not sales. */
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
        ? '我们可以做得更好，预计本月能够超标完成；我们才是最优秀的'
        : '请全公司同事监督，我们一定加倍努力完成任务！',
    ],
  }
})

const missingReportCard = noticeCard<{ msgType?: number; title?: string; createTime?: string }>(
  ({ msgType, title, createTime }) => ({
    headline: msgType === 1 && [accent(title), '业绩系统提醒'],
    lines: [
      msgType === 1 && ['检测到您还未发送', title, '业绩，请尽快填写'],
      ['发送时间：', dateOrDashes(createTime, true)],
    ],
    footer: '目标计划系统提醒',
  }),
)

export const chat: ChatExtension = {
  cards: {
    newTargetPlan: targetCard,
    targetPlanReport: reportCard,
    target_plan_sys_remind: missingReportCard,
  },
}
