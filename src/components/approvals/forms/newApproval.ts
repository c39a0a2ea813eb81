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

/** What the page of a new approval holds. */
export interface NewApproval {
  template: TemplateValues
  builtIn: BuiltInRecord | null
  /** Minutes for each step. */
  limits: number[]
  /** 0 normal, 1 urgent, 2 very urgent. */
  urgency: 0 | 1 | 2
}

/** The clock that the user has missed, as the attendance pages know it. */
export interface MissedClock {
  /** "YYYY-MM-DD HH:mm" */
  cardTime?: string
  checkinType?: string | number
  commuteTimes?: string | number
}

const number = (value?: string | number) => (value ? Number(value) : '')

/** What the built-in form of a template begins with; nothing when it has none. */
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
        checkinType: number(checkinType),
        commuteTimes: number(commuteTimes),
      })
    default:
      return null
  }
}

/** How long all steps may take, in full tenths of a day. */
export const estimatedDays = (limits: readonly number[]) =>
  Math.floor(limits.reduce((sum, limit) => sum + limit, 0) / 144) / 10

/** The steps of a template as the flow shows them. */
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
