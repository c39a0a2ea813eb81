import type { Component } from 'vue'
import { noticeCard } from '../cards/noticeCard'

interface Plan {
  tabName?: string
  title?: string
  startTime?: string
  endTime?: string
}
interface Approval {
  workflowTemplateName?: string
  sponsorName?: string
  createBy?: string
  createTime?: string
}

/** Shorter cards for some notices. All others look the same as in the chat. */
export const summaryCards = new Map<string, Component>([
  [
    'plan',
    noticeCard<Plan>(({ tabName = '', title = '', startTime, endTime }) => ({
      headline: `[计划]${tabName}-${title}`,
      lines: [
        ['计划开始时间：', startTime],
        ['计划结束时间：', endTime],
      ],
    })),
  ],
  [
    'approval',
    noticeCard<Approval>(({ workflowTemplateName = '', sponsorName, createBy, createTime }) => ({
      headline: `[审批]${workflowTemplateName}`,
      lines: [
        ['发起人：', sponsorName ?? createBy],
        ['发起时间：', createTime],
      ],
    })),
  ],
])
