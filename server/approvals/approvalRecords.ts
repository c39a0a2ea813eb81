import type {
  ApprovalStatus,
  ApprovalTemplate,
  FieldContent,
  TemplateField,
  WorkflowDetails,
} from '../../src/api/records/approvals'
import { timeToDate } from '../../src/app/formatting/dates'
import { minute } from '../../src/app/formatting/dateMath'
import type { Base } from '../base'
import { Records, type Filter, type Involvement, type Stored } from '../storage/records'

/** Records of the built-in forms, such as leave. Each approval has one at most. */
export type BuiltIn = Pick<
  WorkflowDetails,
  'AdLeaveInfo' | 'AdOutingRecord' | 'AdBusinessTripRecord' | 'AdOvertimeRecord' | 'AdMakeupCardRecord'
>
export type BuiltInName = keyof BuiltIn

export interface Step {
  /** Id of the step's node in the template. */
  node: string
  /** 1 waiting, 2 passed, 3 rejected. */
  status: 1 | 2 | 3
  personType: number
  postName?: string
  approver: string
  /** `userId`s of the people who get a copy. */
  copies: string[]
  /** Time limit in minutes, 0 for none. */
  limit: number
  remark: string
  isVoucher: 0 | 1
  isAgencyjob: 0 | 1
  rebutReason: string
  processingTime: string
  voucher: string
  completionProgress: number
  timeoutTime: string
  specialApproval: 0 | 1
}

/** Owned by the requester (sponsor). */
export interface Approval extends BuiltIn {
  template: ApprovalTemplate
  workflowTemplateName: string
  workflowType: number
  sponsorName: string
  extendTitle: string
  extendAmount?: string
  extendAmountLabel?: string
  urgency: 0 | 1 | 2
  status: ApprovalStatus
  /** Number of the current step, from 1. */
  detailSort: number
  fields: (FieldContent & TemplateField)[]
  steps: Step[]
  /** For built-in forms: the name of the field with the record, and the record's first and last day. */
  builtIn?: BuiltInName
  firstDay?: string
  lastDay?: string
}

/** The step that waits for a decision or, in a closed approval, the step at which it ended. */
export const currentStep = ({ steps, detailSort }: Pick<Approval, 'steps' | 'detailSort'>) =>
  steps[detailSort - 1]

/** Returns when the time limit of the current step ends. */
export function deadlineOf(approval: Stored<Approval>) {
  const { status, steps, detailSort, createdAt } = approval
  const { limit } = currentStep(approval)
  if (status !== 1 || !limit) return
  const start = detailSort === 1 ? createdAt : timeToDate(steps[detailSort - 2].processingTime)!.getTime()
  return start + limit * minute
}

function peopleOf(approval: Approval): Involvement[] {
  const { status, steps } = approval
  return [
    ...(status === 1 ? [{ person: currentStep(approval).approver, role: 'approver' }] : []),
    ...steps.filter(step => step.status !== 1).map(({ approver }) => ({ person: approver, role: 'handled' })),
    ...steps.flatMap(({ copies }) => copies).map(person => ({ person, role: 'copy' })),
  ]
}

export const approvalRecords = ({ db }: Pick<Base, 'db'>) =>
  new Records<Approval>(db, 'approval', {
    fields: [
      'workflowTemplateName',
      'workflowType',
      'sponsorName',
      'extendTitle',
      'status',
      'builtIn',
      'firstDay',
      'lastDay',
    ],
    people: peopleOf,
    omittedFields: ['fields'],
    searchTexts: ({ extendTitle, workflowTemplateName, sponsorName, fields }) => [
      extendTitle,
      workflowTemplateName,
      sponsorName,
      ...fields.map(({ textContent }) => textContent),
    ],
  })

/** Both days are included. */
export interface DateRange {
  from: string
  to: string
}

/** Returns the user's approved requests, such as leave, that overlap these days. `waiting` includes undecided ones. */
export const listBuiltIns = (
  records: Records<Approval>,
  ownerId: string,
  { from, to, waiting, builtIn }: DateRange & { waiting: boolean; builtIn?: BuiltInName },
) =>
  records.list({
    ownerId,
    where: {
      status: waiting ? [1, 2] : 2,
      builtIn: builtIn ?? { not: '' },
      firstDay: { to },
      lastDay: { from },
    },
    isOldestFirst: true,
  } satisfies Filter<Approval>)
