import type { FieldRule } from 'vant'
import type { TemplateField } from '@/api/records/approvals'
import type { AttachmentItem } from '@/api/records/common'
import { required, requiredNumber } from '@/components/fields/rules'

export const formItemRules = {
  /** The value is a text if the user has typed it. */
  duration: {
    ...required('请输入总时长'),
    validator: value => value !== '' && Number.isFinite(Number(value)),
  },
  departureLocation: required('请输入出发地'),
  destinationLocation: required('请输入目的地'),
  transportationMethod: requiredNumber('请选择交通工具'),
  otherTransportationMethod: required('请输入其他交通工具'),
  reason: required('请输入理由'),
  makeupCardReason: required('请输入补卡原因'),
  attendanceDate: required('请选择考勤日期'),
  commuteTimes: requiredNumber('请选择上下班次'),
  checkinType: requiredNumber('请选择补卡类型'),
} satisfies Record<string, FieldRule>

export interface TimeRange {
  time?: [start: string, end: string]
  /** In hours, rounded up. */
  duration?: number
}

export interface RelatedApproval {
  name?: string
  id?: string
}

/** Functions that return the error message for an empty required field, by `fieldType`. */
const messageIfEmpty: { [Kind in TemplateField['fieldType']]: (value: never) => string | false } = {
  1: (text: string) => !text?.trim() && '请填写内容',
  2: (number: number | string) => (number === '' || !Number.isFinite(Number(number))) && '请填写数字',
  3: (time: string) => !time && '请选择时间',
  4: (files: AttachmentItem[]) => !files?.length && '选择文件',
  5: (range?: TimeRange) => {
    if (!range?.time) return '请选择时间'
    const [start, end] = range.time
    return (!start && '请选择开始时间') || (!end && '请选择结束时间')
  },
  6: (approval?: RelatedApproval) => !(approval?.name && approval.id) && '请选择工作流',
}

/** Returns the error message for a template field, or an empty text. */
export const fieldProblem = ({ fieldType, isRequired }: TemplateField, value: unknown) =>
  (isRequired && messageIfEmpty[fieldType](value as never)) || ''

/** Name of the field with the value, by `fieldType`. Not used for 5: a period has `startTime` and `endTime`. */
export const contentFields = {
  1: 'textContent',
  2: 'numberContent',
  3: 'timeContent',
  4: 'filePath',
  5: 'timeBucket',
  6: 'relationWorkflowId',
} as const

/** A template field without a value, in the request for a new approval. */
export const emptyFieldContent = {
  duration: 0,
  numberContent: 0,
  startTime: '',
  endTime: '',
  filePath: '',
  textContent: '',
  timeContent: '',
  relationWorkflowId: '',
  workflowFieldContentId: '',
  workflowId: '',
  workflowTemplateFieldId: '',
}
