import { openPage } from '@/app/navigation/pageStack'
import { planTips } from '@/chat/noticeKinds'
import { noticeCard } from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'

interface Project {
  targetPlanId?: string
  title?: string
  tabName?: string
  createByName?: string
  type?: number
  startTime?: string
  endTime?: string
}

/** Some projects have no type. */
const typeText = (tabName?: string) => tabName && `[${tabName}]`

const openProject = (id?: string) => openPage('/project_management/detailsProject/projectInfo', { id })
const openReviews = () => openPage('/project_management/list/index', { operation: 4 })

const projectCard = noticeCard<Project>(({ targetPlanId, title, tabName, startTime, endTime }) => ({
  headline: [typeText(tabName), title],
  lines: [
    ['计划开始时间：', startTime],
    ['计划结束时间：', endTime],
  ],
  tap: () => openProject(targetPlanId),
}))

const stepCard = noticeCard<Project>(
  ({ targetPlanId, createByName, tabName, title, type, startTime, endTime }) => ({
    lines: [
      [createByName, '发起的', typeText(tabName), title, ' ', planTips[type ?? 4] ?? planTips[4]],
      ['开始时间：', startTime],
      ['截止时间：', endTime],
    ],
    footer: '目标计划',
    tap: targetPlanId ? () => (type === 0 ? openReviews() : openProject(targetPlanId)) : undefined,
  }),
)

export const chat: ChatExtension = {
  cards: { plan: projectCard, planTips: stepCard },
}
