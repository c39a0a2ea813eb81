import type { ShiftPair } from './attendance'

/** What an approval can be started from. */
export interface ApprovalTemplate {
  workflowTemplateId: string
  /** Names the template's own form; empty when it has none. */
  workflowTitleId: string
  workflowTemplateName: string
  /** 1 leave, 4 attendance, others by the dictionary "workflow_types". */
  workflowType: number
  /** Of a leave its kind; of attendance 1 outing, 2 business trip, 3 overtime, 4 makeup card. */
  workflowSubtype: number
  /** 2: has a built-in form besides its own. */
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

/** Who decides at a step: 2 the department's head, 3 a post, 4 the sponsor, else a named person. */
interface Approver {
  approverName: string
  /** Of a post. */
  postName?: string
  approverAvatar: string
  personType: number
  /** Who gets a copy. */
  carbonMap?: CarbonUser[]
  rebutReason?: string
  /** What is to be done, HTML. */
  remark?: string
}

export interface NodeTemplate extends Approver {
  workflowNodeTemplateId: string
  /** Minutes. */
  limitTime: number | ''
}

/** The to-do that a passed step brings. */
export interface TodoTemplate {
  /** A code of the dictionary "job_tag". */
  agencyjobTag: string
  agencyjobContent: string
  /** 1 the approver gets it, 2 the sponsor. */
  principal: 1 | 2
  /** 1 starts with the approval, 2 so much later. */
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
  /** Who decides now. */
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
  /** The `sort` of the step that decides now. */
  detailSort: number
  urgency: 0 | 1 | 2
  remark: string
}

/** What was filled in for one field of the template. */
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
  /** 1 waits, 2 passed, 3 rejected. */
  status: 1 | 2 | 3
  approver: string
  approverCode: string
  /** 1: the sponsor was content with less than all of it. */
  specialApproval?: 0 | 1
  processingTime?: string
  /** Stored paths, joined by ",". */
  voucher: string
  completionProgress: number
  timeoutTime?: string
  /** 1: passing needs files. */
  isVoucher: 0 | 1
  /** 1: a to-do follows. */
  isAgencyjob: 0 | 1
  sponsor: string
}

/** An approval with its steps. The record of a built-in form stands under its own key. */
export interface WorkflowDetails {
  mod: WorkflowRecord
  fields: (FieldContent & TemplateField)[]
  details: ApprovalStep[]
  /** Minutes for each step. */
  upLimitTime: number[]
  AdLeaveInfo?: AbsenceRecord & { leaveType: number }
  AdOutingRecord?: AbsenceRecord & { outingPerson: string }
  AdBusinessTripRecord?: BusinessTripRecord
  AdOvertimeRecord?: OvertimeRecord
  AdMakeupCardRecord?: MakeupCardRecord
}

/** Durations are minutes, `attachment` is JSON text of the attached files. */
interface TimedRecord {
  attachment: string
  stime: string
  etime: string
  reason: string
  remark: string
}

/** A leave, or an outing, which has no days. */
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
  /** 1 on duty, 2 off duty. */
  checkinType: 1 | 2
  commuteTimes: number
}

export interface ApprovalCounts {
  count: { waitme: number; me: number; medo: number; carbonme: number }
}
