import type { NodeTemplate } from '@/api/records/approvals'
import { getDate, getTime } from '@/app/formatting/dates'
import type { FlowEntry } from '../rules/flow'
import {
  builtInKey,
  BusinessTripRecord,
  LeaveInfo,
  MakeupCardRecord,
  OvertimeRecord,
  type WorkflowKind,
  type BuiltInRecord,
} from '../rules/records'
import type { TemplateValues } from './templateForm'

export interface NewApproval {
  template: TemplateValues
  builtIn: BuiltInRecord | null
  /** Time limit of each step, in minutes. */
  limits: number[]
  /** 0: normal, 1: urgent, 2: very urgent. */
  urgency: 0 | 1 | 2
}

/** A missed clock-in or clock-out, in the format of the attendance pages. */
export interface MissedClock {
  /** "YYYY-MM-DD HH:mm" */
  cardTime?: string
  checkinType?: string | number
  commuteTimes?: string | number
}

const toNumber = (value?: string | number) => (value ? Number(value) : '')

/** Returns the initial record of a template's built-in form, or `null` if it has none. */
export function newBuiltInRecord(
  { templateType, ...kind }: WorkflowKind & { templateType: string | number },
  { cardTime, checkinType, commuteTimes }: MissedClock = {},
): BuiltInRecord | null {
  if (Number(templateType) !== 2) return null
  switch (builtInKey(kind)) {
    case 'leaveInfoEditBo':
    case 'outingRecordEditBo':
      return new LeaveInfo()
    case 'businessTripRecordEditBo':
      return new BusinessTripRecord()
    case 'overtimeRecordEditBo':
      return new OvertimeRecord()
    case 'makeupCardRecordEditBo':
      return Object.assign(new MakeupCardRecord(), {
        attendanceDate: cardTime ? getDate(cardTime) : '',
        makeupCardTime: cardTime ? getTime(cardTime) : '',
        checkinType: toNumber(checkinType),
        commuteTimes: toNumber(commuteTimes),
      })
    default:
      return null
  }
}

/** Sum of the time limits in days, rounded down to tenths. */
export const estimatedDays = (limits: readonly number[]) =>
  Math.floor(limits.reduce((sum, limit) => sum + limit, 0) / 144) / 10

/** Converts a template's steps for the component `ApprovalProcess`. */
export const templateFlow = (nodes: readonly NodeTemplate[], limits: readonly number[]): FlowEntry[] =>
  nodes.map(
    ({ approverName, postName, approverAvatar, personType, carbonMap, rebutReason, remark }, index) => ({
      name: approverName,
      postName,
      avatar: approverAvatar,
      type: personType,
      child: carbonMap ?? [],
      rebutReason,
      remark,
      limitTime: limits[index],
    }),
  )
