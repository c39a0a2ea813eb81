import { getReportDetailsApi, getReportPage } from '@/api/report'
import { dateOrDashes } from '@/app/formatting/dates'
import { hideLoading, showLoading } from '@/app/toasts'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { looselyEqual } from '@/app/formatting/values'
import { openWebPage } from '@/components/web-view/openWebPage'
import { noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

interface Report {
  id: string
  title?: string
  typeName?: string
  reporterName?: string
}

/** Opens a report. Reports from other clients have their own web page. */
async function openReport(id: string) {
  const page = topPage()
  const report = (await getReportDetailsApi(id))?.data
  // The user may have left the page.
  if (!report || page !== topPage()) return
  if (looselyEqual(report.ctype, 1)) return openPage('/common_packages/Report/index', { id })
  const address = (await getReportPage(id))?.data
  if (address && page === topPage()) await openWebPage(address, '成果汇报')
}

const reportCard = noticeCard<Report>(({ id, title, typeName, reporterName }) => ({
  headline: title,
  lines: [
    ['类型：', typeName],
    ['汇报人：', reporterName],
  ],
  footer: '成果汇报',
  tap() {
    void showLoading()
    return openReport(id).finally(hideLoading)
  },
}))

const periods: Record<number, string> = { 1: '日报', 2: '周报', 3: '月报', 4: '季报' }

const missingReportCard = noticeCard<{ msgType?: number; type?: number; createTime?: string }>(
  ({ msgType, type = 0, createTime }) => ({
    headline: { 1: [periods[type], ' 未填写系统提醒'], 2: [periods[type], ' 报表统计'] }[msgType ?? 0],
    lines: [
      msgType === 1 && ['检测到您还未发送 ', periods[type], '，请尽快填写'],
      msgType === 2 && ['成果汇报 ', periods[type], '统计详情，请点击查看更多'],
      ['发送时间：', dateOrDashes(createTime, true)],
    ],
    footer: ['成果汇报', msgType === 1 ? '系统提醒' : '统计'],
    tap: () => openPage('/subPackages/report/index'),
  }),
)

export const chat: ChatExtension = {
  cards: { workReport: reportCard, result_report_remind: missingReportCard },
}
