import { getExamDetails } from '@/api/approvals'
import type { FieldContent, TemplateField, WorkflowDetails } from '@/api/records/approvals'
import type { AttachmentItem } from '@/api/records/common'
import { formatDate, timeToDate } from '@/app/formatting/dates'
import { emptyFieldContent, type RelatedApproval, type TimeRange } from '../rules/fields'
import { attachmentsOfPaths, toFilePaths } from '../rules/flow'

/** Values of a template's form: the approval's title, and the value of each field by its id. */
export interface TemplateValues {
  extendTitle: string
  fields: Record<string, TemplateFieldValue>
}

/** A text, a typed number, a date and time, files, a start and end, or another approval. */
export type TemplateFieldValue = string | AttachmentItem[] | TimeRange | RelatedApproval

const hour = 3600_000

/** Hours from start to end, rounded up. */
export const wholeHours = (start: string, end: string) =>
  start && end ? Math.ceil((timeToDate(end)!.getTime() - timeToDate(start)!.getTime()) / hour) : 0

const emptyValue = ({ fieldType }: TemplateField): TemplateFieldValue =>
  fieldType < 4 ? '' : fieldType === 4 ? [] : {}

/** Returns the initial values of a template's form: empty, or copied from an earlier approval. */
export async function loadTemplateValues(
  list: readonly TemplateField[],
  earlierApproval?: WorkflowDetails,
): Promise<TemplateValues> {
  const values = list.map(async field => {
    const { workflowTemplateFieldId: id, fieldType } = field
    const stored = earlierApproval?.fields.find(
      ({ workflowTemplateFieldId }) => workflowTemplateFieldId === id,
    )
    const hasSameType = stored?.fieldType === fieldType
    return [id, (hasSameType && (await valueOf(stored))) || emptyValue(field)] as const
  })
  return {
    extendTitle: earlierApproval?.mod.extendTitle ?? '',
    fields: Object.fromEntries(await Promise.all(values)),
  }
}

async function valueOf(stored: FieldContent & TemplateField): Promise<TemplateFieldValue | undefined> {
  switch (stored.fieldType) {
    case 1:
      return stored.textContent
    case 2:
      return stored.numberContent ? String(stored.numberContent) : ''
    case 3:
      return formatDate(stored.timeContent)
    case 4:
      return attachmentsOfPaths(stored.filePath)
    case 5:
      if (!stored.startTime) return
      return { time: [stored.startTime, stored.endTime], duration: stored.duration }
    case 6: {
      if (!stored.relationWorkflowId) return
      const related = (await getExamDetails({ workflowId: stored.relationWorkflowId }))?.data.mod
      return related && { name: related.workflowTemplate.workflowTemplateName, id: related.workflowId }
    }
  }
}

/** Converts the value of a field for the server. */
function contentOf({ fieldType, workflowTemplateFieldId }: TemplateField, value: TemplateFieldValue) {
  const content = { ...emptyFieldContent, workflowTemplateFieldId }
  switch (fieldType) {
    case 1:
      return { ...content, textContent: value as string }
    case 2:
      return { ...content, numberContent: Number(value) }
    case 3:
      return { ...content, timeContent: (value as string) || null }
    case 4:
      return { ...content, filePath: toFilePaths(value as AttachmentItem[]) }
    case 5: {
      const { time: [startTime, endTime] = ['', ''], duration } = value as TimeRange
      return { ...content, startTime, endTime, duration }
    }
    case 6:
      return { ...content, relationWorkflowId: (value as RelatedApproval).id }
  }
}

/** Converts a form for the server. The first amount of money is also sent separately, because lists show it. */
export function toFormContent(list: readonly TemplateField[], { extendTitle, fields }: TemplateValues) {
  const contents = list.map(field => contentOf(field, fields[field.workflowTemplateFieldId]))
  const amounts = list.flatMap(({ fieldName }, index) => {
    const value = contents[index].textContent || contents[index].numberContent
    return fieldName.includes('金额') && value ? { extendAmountLabel: fieldName, extendAmount: value } : []
  })
  return { extendTitle, workflowFieldContentBos: contents, ...amounts[0] }
}
