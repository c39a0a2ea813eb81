import type { ShiftPair } from './attendance'

export interface ApprovalTemplate {
  workflowTemplateId: string
  /** Id of the template's own form, or empty if it has none. */
  workflowTitleId: string
  workflowTemplateName: string
  /** 1 leave, 4 attendance, others as in the dictionary "workflow_types". */
  workflowType: number
  /** Type of leave. For attendance: 1 outing, 2 business trip, 3 overtime, 4 missed clock-in or clock-out. */
  workflowSubtype: number
  /** 2: also has a built-in form, such as the one for leaves. */
  templateType: number
}

export interface TemplateField {
  workflowTemplateFieldId: string
  fieldName: string
  /** 1 text, 2 number, 3 time, 4 files, 5 start and end, 6 another approval. */
  fieldType: 1 | 2 | 3 | 4 | 5 | 6
  isRequired: 0 | 1
}

export interface CarbonUser {
  userCode: string
  name: string
  avatar: string
}

/**
 * `personType` 2: the requester's superior (shown as head of the department), 3: the person with the job title
 * `postName`, 4: the requester, others: a certain person.
 */
interface Approver {
  approverName: string
  postName?: string
  approverAvatar: string
  personType: number
  /** People who get a copy. */
  carbonMap?: CarbonUser[]
  rebutReason?: string
  /** Instructions for the approver, as HTML. */
  remark?: string
}

export interface NodeTemplate extends Approver {
  workflowNodeTemplateId: string
  /** In minutes. */
  limitTime: number | ''
}

/** Template of the to-do that an approver can create after passing a step. */
export interface TodoTemplate {
  /** A code of the dictionary "job_tag". */
  agencyjobTag: string
  agencyjobContent: string
  /** The assignee: 1 the approver, 2 the requester. */
  principal: 1 | 2
  /** 1: the to-do starts when the approval is requested, 2: `startTimeVaule` units (`startTimeUtil`) later. */
  startTimeOption: 1 | 2
  startTimeUtil: number
  startTimeVaule: number
  endTimeUtil: number
  endTimeVaule: number
}

/** 1 in approval, 2 passed, 3 rejected, 4 withdrawn. */
export type ApprovalStatus = 1 | 2 | 3 | 4

export interface ApprovalSummary {
  workflowId: string
  /** 0 normal, 1 urgent, 2 very urgent. */
  urgency: 0 | 1 | 2
  extendTitle: string
  extendAmount?: string
  extendAmountLabel?: string
  startTime: string
  workflowTemplateName: string
  /** The current or last approver. Empty if the approval was withdrawn. */
  approverName: string
  carbonName: string
  sponsorAvatar: string
  sponsorName: string
  sponsorDeptName: string
  status: ApprovalStatus
}

export interface WorkflowRecord {
  workflowId: string
  workflowTemplateId: string
  workflowTemplateName: string
  workflowTemplate: ApprovalTemplate
  extendTitle: string
  sponsor: string
  sponsorCode: string
  sponsorName: string
  sponsorAvatar: string
  createBy: string
  createTime: string
  startTime: string
  status: ApprovalStatus
  /** Number of the current step, from 1. */
  detailSort: number
  urgency: 0 | 1 | 2
  remark: string
}

/** The requester's input for a field of the template. */
export interface FieldContent {
  workflowFieldContentId: string
  workflowTemplateFieldId: string
  workflowId: string
  textContent: string
  numberContent: number
  timeContent: string | null
  /** Stored paths, joined by ",". */
  filePath: string
  startTime: string
  endTime: string
  duration?: number
  relationWorkflowId?: string
}

export interface ApprovalStep extends Approver {
  workflowDetailId: string
  workflowNodeTemplateId: string
  sort: number
  /** 1 waiting, 2 passed, 3 rejected. */
  status: 1 | 2 | 3
  approver: string
  approverCode: string
  /** 1: the requester has accepted the step as done, although it was not complete. */
  specialApproval?: 0 | 1
  processingTime?: string
  /** Stored paths, joined by ",". */
  voucher: string
  completionProgress: number
  timeoutTime?: string
  /** 1: passing the step requires files. */
  isVoucher: 0 | 1
  /** 1: the approver can create a to-do after passing the step. */
  isAgencyjob: 0 | 1
  sponsor: string
}

/** An approval with its steps. The data of a built-in form is in one of the `Ad…` fields. */
export interface WorkflowDetails {
  mod: WorkflowRecord
  fields: (FieldContent & TemplateField)[]
  details: ApprovalStep[]
  /** Time limit of each step, in minutes. */
  upLimitTime: number[]
  AdLeaveInfo?: AbsenceRecord & { leaveType: number }
  AdOutingRecord?: AbsenceRecord & { outingPerson: string }
  AdBusinessTripRecord?: BusinessTripRecord
  AdOvertimeRecord?: OvertimeRecord
  AdMakeupCardRecord?: MakeupCardRecord
}

/** Common fields of built-in forms. `attachment` is JSON text of files. `duration`, where it exists, is in minutes. */
interface TimedRecord {
  attachment: string
  stime: string
  etime: string
  reason: string
  remark: string
}

/** A leave or an outing. Outings have no `details`. */
export interface AbsenceRecord extends TimedRecord {
  duration: number
  details?: {
    leaveDate: string
    stime: string
    etime: string
    duration: number
    leaveType: number
    userId: string
  }[]
}

export interface BusinessTripRecord extends TimedRecord {
  departureLocation: string
  destinationLocation: string
  /** 1 plane, 2 train, 3 bicycle, 4 `otherTransportationMethod`. */
  transportationMethod: 1 | 2 | 3 | 4
  otherTransportationMethod: string
}

export interface OvertimeRecord extends TimedRecord {
  duration: number
  compensationMethod: number
  /** 1 time off, 2 pay. */
  exchangeMethod: 1 | 2
  overtimePersonnel: string
  overtimeRecordId?: string
  details: {
    overtimeDate: string
    stime: string
    etime: string
    duration: number
    overtimePersonnel?: string
    shiftTimeVos?: ShiftPair[]
  }[]
}

export interface MakeupCardRecord {
  attachment: string
  attendanceDate: string
  makeupCardTime: string
  makeupCardReason: string
  /** 1 clock-in, 2 clock-out. */
  checkinType: 1 | 2
  commuteTimes: number
}

export interface ApprovalCounts {
  count: { waitme: number; me: number; medo: number; carbonme: number }
}
