import type { FieldContent, TemplateField, WorkflowDetails } from '@/api/records/approvals'
import type { AttachmentItem } from '@/api/records/common'
import { getDate, getTime, formatDate } from '@/app/formatting/dates'
import { roundToTenth } from '@/app/formatting/values'
import { contentFields } from '@/components/approvals/rules/fields'
import { attachmentsOfPaths } from '@/components/approvals/rules/flow'
import { builtInKey, transportationMethods } from '@/components/approvals/rules/records'

interface DayLine {
  stime: string
  etime: string
  duration: number | string
}

/** A read-only field of an approval. */
export type DisplayRow = { label: string } & (
  | { fieldType?: 1 | 2 | 3; value?: string | number | null }
  /** A list of files, or its JSON. */
  | { fieldType: 4; filePath?: AttachmentItem[] | string }
  | { fieldType: 5; startTime: string; endTime: string; duration: number }
  | { fieldType: 6; relationWorkflowId?: string }
  | { fieldType: 100; details: (DayLine & { overtimeDate: string })[] }
  | { fieldType: 101; details: (DayLine & { leaveDate: string })[] }
)

const hoursText = (minutes?: number) => (minutes ? roundToTenth(minutes / 60) : '-')
const totalRow = (minutes?: number): DisplayRow => ({
  label: '总时长',
  value: minutes ? `${hoursText(minutes)}小时` : '-',
})
const dateTimeOrDash = (text?: string) => formatDate(text) || '-'

interface ReasonFields {
  reason: string
  remark: string
  attachment: string
}
const filesRow = ({ attachment }: { attachment?: string } = {}): DisplayRow => ({
  label: '附件',
  fieldType: 4,
  filePath: attachment,
})
const reasonRows = (record?: ReasonFields): DisplayRow[] => [
  filesRow(record),
  { label: '理由', value: record?.reason },
  { label: '备注', value: record?.remark },
]
const periodRows = (record?: { stime: string; etime: string }): DisplayRow[] => [
  { label: '开始时间', value: dateTimeOrDash(record?.stime) },
  { label: '结束时间', value: dateTimeOrDash(record?.etime) },
]

export function builtInRows(
  details: Partial<WorkflowDetails>,
  template: { workflowType: number | string; workflowSubtype: number | string },
): DisplayRow[] {
  switch (builtInKey(template)) {
    case 'leaveInfoEditBo':
    case 'outingRecordEditBo': {
      const record = details.AdLeaveInfo ?? details.AdOutingRecord
      const days = record?.details?.map(({ stime, etime, duration }) => ({
        stime: dateTimeOrDash(stime),
        etime: dateTimeOrDash(etime),
        leaveDate: getDate(stime),
        duration: hoursText(duration),
      }))
      return [
        ...periodRows(record),
        totalRow(record?.duration),
        ...(days?.length ? [{ label: '请假详情', fieldType: 101 as const, details: days }] : []),
        ...reasonRows(record),
      ]
    }
    case 'businessTripRecordEditBo': {
      const record = details.AdBusinessTripRecord
      const method = transportationMethods.find(({ value }) => value === record?.transportationMethod)
      return [
        ...periodRows(record),
        { label: '出发地', value: record?.departureLocation },
        { label: '目的地', value: record?.destinationLocation },
        { label: '交通工具', value: method?.label },
        ...(method?.value === 4 ? [{ label: '其他交通工具', value: record?.otherTransportationMethod }] : []),
        ...reasonRows(record),
      ]
    }
    case 'overtimeRecordEditBo': {
      const record = details.AdOvertimeRecord
      const days = record?.details?.map(({ stime, etime, duration }) => ({
        stime: getTime(stime),
        etime: getTime(etime),
        overtimeDate: getDate(stime),
        duration: hoursText(duration),
      }))
      return [
        ...periodRows(record),
        ...(days?.length ? [{ label: '加班详情', fieldType: 100 as const, details: days }] : []),
        totalRow(record?.duration),
        { label: '兑换方式', value: record?.exchangeMethod === 1 ? '转调休' : '加班费' },
        ...reasonRows(record),
      ]
    }
    case 'makeupCardRecordEditBo': {
      const record = details.AdMakeupCardRecord
      return [
        { label: '考勤日期', value: formatDate(record?.attendanceDate, 'YYYY-MM-DD') || '-' },
        { label: '补卡时间', value: dateTimeOrDash(record?.makeupCardTime) },
        { label: '补卡类型', value: record?.checkinType === 1 ? '上班卡' : '下班卡' },
        { label: '补卡原因', value: record?.makeupCardReason },
        filesRow(record),
      ]
    }
    default:
      return []
  }
}

function fieldRow(field: FieldContent & TemplateField): DisplayRow {
  const { fieldName: label, fieldType } = field
  switch (fieldType) {
    case 4:
      return { label, fieldType, filePath: attachmentsOfPaths(field.filePath) }
    case 5: {
      const { startTime, endTime, duration = 0 } = field
      return { label, fieldType, startTime, endTime, duration }
    }
    case 6:
      return { label, fieldType, relationWorkflowId: field.relationWorkflowId }
    default:
      return { label, fieldType, value: field[contentFields[fieldType]] }
  }
}

/** Returns all fields: general data, the built-in form, and the template's own fields. */
export function displayRows(details: WorkflowDetails): DisplayRow[] {
  const { extendTitle, workflowTemplateName, sponsorName, createTime, workflowTemplate } = details.mod
  return [
    { label: '标题', value: extendTitle },
    { label: '工作流模板', value: workflowTemplateName },
    { label: '发起人', value: sponsorName },
    { label: '发起时间', value: createTime },
    ...(workflowTemplate.templateType === 2 ? builtInRows(details, workflowTemplate) : []),
    ...details.fields.map(fieldRow),
  ]
}
