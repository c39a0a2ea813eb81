import type { ApprovalStep, TodoTemplate, WorkflowRecord } from '@/api/records/approvals'
import { formatDate, timeToDate } from '@/app/formatting/dates'
import { secondsOfUnit } from '@/components/approvals/rules/flow'

/** The to-do that follows an approval step. The approver can edit it first. */
export interface TodoDraft {
  agencyjobTag: string
  agencyjobContent: string
  startTime: string
  endTime: string
}

/** Start and end are relative to the creation time of the approval. */
export function todoDraft(
  template: TodoTemplate,
  { createTime }: Pick<WorkflowRecord, 'createTime'>,
): TodoDraft {
  const { startTimeOption, startTimeUtil, startTimeVaule, endTimeUtil, endTimeVaule } = template
  const timeAfter = (unit?: number, count?: number) =>
    createTime && unit && count
      ? formatDate(timeToDate(createTime)!.getTime() + count * secondsOfUnit[unit] * 1000)
      : ''
  return {
    agencyjobTag: String(template.agencyjobTag ?? ''),
    agencyjobContent: template.agencyjobContent ?? '',
    startTime: startTimeOption === 1 ? createTime : timeAfter(startTimeUtil, startTimeVaule),
    endTime: timeAfter(endTimeUtil, endTimeVaule),
  }
}

export const toTodo = (
  { agencyjobTag, agencyjobContent, startTime, endTime }: TodoDraft,
  { principal }: Pick<TodoTemplate, 'principal'>,
  mod: Pick<WorkflowRecord, 'createBy' | 'createTime' | 'workflowTemplateName' | 'sponsor'>,
  { approver }: Pick<ApprovalStep, 'approver'>,
) => ({
  contentType: 1,
  demandStartTime: formatDate(startTime, 'YYYY-MM-DD HH:mm'),
  demandEndTime: formatDate(endTime, 'YYYY-MM-DD HH:mm'),
  tag: agencyjobTag,
  content: agencyjobContent,
  description: `${agencyjobContent} 来自${mod.createBy}于${mod.createTime}发起的工作流：《${mod.workflowTemplateName}》`,
  sender: mod.sponsor,
  reciever: principal === 1 ? approver : mod.sponsor,
  subType: 0,
  status: 0,
  schedule: 0,
  voucher: '',
  document: '',
})
