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

/** What a built-in form has left in an approval, by the name under which the app reads it. */
export type BuiltIn = Pick<
  WorkflowDetails,
  'AdLeaveInfo' | 'AdOutingRecord' | 'AdBusinessTripRecord' | 'AdOvertimeRecord' | 'AdMakeupCardRecord'
>
export type BuiltInName = keyof BuiltIn

export interface Step {
  /** The node of the template that it was made from. */
  node: string
  /** 1 waits, 2 passed, 3 rejected. */
  status: 1 | 2 | 3
  personType: number
  postName?: string
  approver: string
  /** Who gets a copy. */
  copies: string[]
  /** Minutes; 0 sets none. */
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

/** Whoever created it is the sponsor. */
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
  /** The number of the step that decides now, from 1. */
  detailSort: number
  fields: (FieldContent & TemplateField)[]
  steps: Step[]
  /** Which built-in record it has, and its first and last day. */
  builtIn?: BuiltInName
  firstDay?: string
  lastDay?: string
}

/** The step that decides now, or was the last to decide. */
export const currentStep = ({ steps, detailSort }: Pick<Approval, 'steps' | 'detailSort'>) =>
  steps[detailSort - 1]

/** When the step that decides now has waited as long as it may, as its page counts it. */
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

/** A period in days, both ends included. */
export interface DateRange {
  from: string
  to: string
}

/** What the user has asked for that touches these days: passed, or `waiting` for it as well. */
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
