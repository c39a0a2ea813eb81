import { cardReplacement, getCardRule } from '@/api/attendance'
import { getExamTemplate } from '@/api/approvals'
import type { CardRule } from '@/api/records/attendance'
import { getTime } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { looselyEqual } from '@/app/formatting/values'
import { dueAt, type DayPoint } from './rules/points'
import { makeupProblem } from './rules/status'

/**
 * Makeup cards replace missed clock records (clock-ins or clock-outs). The company limits their number per month, and
 * how late they can be requested.
 */
export interface MakeupRule {
  rule: Partial<CardRule>
  requestedCount: number
}

export async function loadMakeupRule(userId: string, month: string): Promise<MakeupRule> {
  const [rule, cards] = await Promise.all([getCardRule(userId), cardReplacement({ month, userId })])
  return { rule: rule?.data ?? {}, requestedCount: cards?.data?.length ?? 0 }
}

/** Opens the approval form for a missed clock-in or clock-out. `date` is the first day of the shift. */
export async function openMakeupForm(date: string, point: DayPoint) {
  const page = topPage()
  const answer = await getExamTemplate()
  // The user may have tapped twice, or left the page.
  if (!answer || page !== topPage()) return
  const template = answer.data.find(
    ({ workflowType, workflowSubtype }) => looselyEqual(workflowType, 4) && looselyEqual(workflowSubtype, 4),
  )
  if (!template) return void openPage('/examine_packages/examine/create/select-template')
  const { workflowTitleId, workflowTemplateId, workflowTemplateName: title, templateType } = template
  void openPage('/examine_packages/examine/create/index', {
    workflowTitleId,
    workflowTemplateId,
    title,
    workflowType: template.workflowType,
    workflowSubtype: template.workflowSubtype,
    templateType,
    cardTime: `${date} ${getTime(dueAt(point))}`,
    checkinType: point.checkinType,
    commuteTimes: point.serialNumber,
  })
}

export function requestMakeupCard({ rule, requestedCount }: MakeupRule, date: string, point: DayPoint) {
  const problem = makeupProblem(rule, requestedCount, dueAt(point), Date.now())
  return problem ? toast(problem) : openMakeupForm(date, point)
}

export const openApproval = (id?: string) => openPage('/examine_packages/examine/details', { id })
