import { cardReplacement, getCardRule } from '@/api/attendance'
import { getExamTemplate } from '@/api/approvals'
import type { CardRule } from '@/api/records/attendance'
import { getTime } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { looselyEqual } from '@/app/formatting/values'
import { dueAt, type DayPoint } from './rules/points'
import { makeupProblem } from './rules/status'

/** How often and how late someone may make up for a clock, and how many cards they have asked for in a month. */
export interface MakeupRule {
  rule: Partial<CardRule>
  made: number
}

export async function loadMakeupRule(userId: string, month: string): Promise<MakeupRule> {
  const [rule, cards] = await Promise.all([getCardRule(userId), cardReplacement({ month, userId })])
  return { rule: rule?.data ?? {}, made: cards?.data?.length ?? 0 }
}

/** Opens the form of a makeup card for a clock that was missed in the shift of this date. */
export async function openCardForm(date: string, point: DayPoint) {
  const page = topPage()
  const answer = await getExamTemplate()
  // Another tap was faster, or the user has gone on.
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

/** The same, when the company's rule still allows it. */
export function askForCard({ rule, made }: MakeupRule, date: string, point: DayPoint) {
  const problem = makeupProblem(rule, made, dueAt(point), Date.now())
  return problem ? toast(problem) : openCardForm(date, point)
}

export const openApproval = (id?: string) => openPage('/examine_packages/examine/details', { id })
