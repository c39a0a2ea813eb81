import { z } from 'zod'
import { listQuery } from '../http/responses'
import {
  files,
  requiredText,
  id,
  idOrNone,
  moment,
  momentOrNone,
  oneOf,
  numberFilter,
  paths,
  text,
} from '../http/fields'

/** Accepts days with or without a time. */
const day = moment.transform(value => value.slice(0, 10))
const minutes = z.coerce.number().min(0).max(1e7)

const reason = { reason: requiredText(200), remark: text(200), attachment: files }
const span = { stime: moment, etime: moment }

const leaveInfoEditBo = z.object({
  ...reason,
  ...span,
  duration: minutes,
  leaveInfoDetailEditBos: z
    .array(z.object({ ...span, duration: minutes, leaveDate: day }))
    .max(366)
    .default([]),
})
const outingRecordEditBo = z.object({ ...reason, ...span, duration: minutes })
const businessTripRecordEditBo = z.object({
  ...reason,
  ...span,
  departureLocation: requiredText(200),
  destinationLocation: requiredText(200),
  transportationMethod: oneOf(1, 2, 3, 4),
  otherTransportationMethod: text(200),
})
const overtimeRecordEditBo = z.object({
  ...reason,
  ...span,
  duration: minutes,
  compensationMethod: z.coerce.number().default(2),
  exchangeMethod: oneOf(1, 2),
  overtimePersonnel: idOrNone,
  detailEditBos: z
    .array(
      z.object({
        ...span,
        duration: minutes,
        overtimeDate: day,
        shiftTimeVos: z
          .array(z.array(z.looseObject({})).length(2))
          .max(9)
          .default([]),
      }),
    )
    .min(1)
    .max(366),
})
const makeupCardRecordEditBo = z.object({
  attachment: files,
  attendanceDate: day,
  makeupCardTime: moment,
  makeupCardReason: requiredText(200),
  checkinType: oneOf(1, 2),
  commuteTimes: z
    .union([z.literal('').nullable(), z.coerce.number().int().min(1).max(3)])
    .optional()
    .transform(value => value || 1),
})

const fieldContent = z.object({
  workflowTemplateFieldId: id,
  textContent: text(5000),
  numberContent: z.coerce.number().default(0),
  timeContent: momentOrNone,
  filePath: paths,
  startTime: momentOrNone,
  endTime: momentOrNone,
  duration: z.coerce.number().optional(),
  relationWorkflowId: idOrNone,
})

export const approvalForm = z.object({
  workflowTemplateId: id,
  /** Id of the visit that the requester wants to join. */
  visitingRecordId: idOrNone,
  extendTitle: requiredText(200),
  extendAmount: z.coerce.string().max(100).optional(),
  extendAmountLabel: z.string().max(100).optional(),
  urgency: oneOf(0, 1, 2).default(0),
  upLimitTime: z
    .array(z.union([z.literal('').nullable(), z.coerce.number().min(0).max(1e7)]).transform(Number))
    .max(100)
    .nullish(),
  workflowFieldContentBos: z.array(fieldContent).max(500).default([]),
  leaveInfoEditBo: leaveInfoEditBo.optional(),
  outingRecordEditBo: outingRecordEditBo.optional(),
  businessTripRecordEditBo: businessTripRecordEditBo.optional(),
  overtimeRecordEditBo: overtimeRecordEditBo.optional(),
  makeupCardRecordEditBo: makeupCardRecordEditBo.optional(),
})
export type ApprovalForm = z.output<typeof approvalForm>

const rejection = z.object({
  status: z.literal(3),
  workflowDetailId: id,
  rebutReason: z.string().trim().min(2).max(200),
})
const pass = z.object({
  status: z.literal(2),
  workflowDetailId: id,
  completionProgress: z.coerce.number().int().min(1).max(100),
  voucher: paths,
  timeoutTime: text(100),
})
export const decisionForm = z.discriminatedUnion('status', [pass, rejection])
export type DecisionForm = z.output<typeof decisionForm>

export const completionForm = z.object({
  workflowDetailId: id,
  specialApproval: oneOf(0, 1),
})

const dayText = z.string().regex(/^\d{4}-\d\d-\d\d/)
export const approvalsQuery = listQuery({
  operation: oneOf(1, 2, 3, 4),
  status: numberFilter,
  workflowType: numberFilter,
  keyword: z.string().optional(),
  startTime: dayText.optional(),
  endTime: dayText.optional(),
})
export type ApprovalsQuery = z.output<typeof approvalsQuery>

export const templatesQuery = listQuery({
  workflowTemplateName: z.string().optional(),
  workflowType: numberFilter,
})
