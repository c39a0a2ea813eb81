import { z } from 'zod'
import { formatDate } from '../../src/app/dates'
import { listQuery, readJson } from '../answers'

/** What requests about approvals have to look like. */

export const id = z.coerce.string().min(1).max(64)
const text = (most: number) =>
  z
    .string()
    .max(most)
    .nullish()
    .transform(value => value ?? '')
/** Local text, or universal time with a "Z". It is kept as local text. */
const moment = z
  .string()
  .transform(value => ({ value, local: formatDate(value) }))
  // The 31st of June becomes another day when it is read.
  .refine(({ value, local }) => local && (value.includes('T') || local.startsWith(value)))
  .transform(({ local }) => local)
const momentOrNone = z
  .union([z.literal('').nullable(), moment])
  .optional()
  .transform(value => value ?? '')
const day = moment.transform(value => value.slice(0, 10))
const minutes = z.coerce.number().min(0).max(1e7)
const oneOrTwo = z.coerce.number().pipe(z.literal([1, 2]))
const fileList = z.array(z.looseObject({ name: z.string(), url: z.string() }))
/** JSON text of a list of files; nothing for an empty one. */
const files = text(100_000)
  .refine(value => !value || fileList.safeParse(readJson(value)).success)
  .transform(value => (value === '[]' ? '' : value))

const reason = { reason: z.string().trim().min(1).max(200), remark: text(200), attachment: files }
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
  departureLocation: z.string().trim().min(1).max(200),
  destinationLocation: z.string().trim().min(1).max(200),
  transportationMethod: z.coerce.number().pipe(z.literal([1, 2, 3, 4])),
  otherTransportationMethod: text(200),
})
const overtimeRecordEditBo = z.object({
  ...reason,
  ...span,
  duration: minutes,
  compensationMethod: z.coerce.number().default(2),
  exchangeMethod: oneOrTwo,
  overtimePersonnel: text(64),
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
  makeupCardReason: z.string().trim().min(1).max(200),
  checkinType: oneOrTwo,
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
  filePath: text(20_000),
  startTime: momentOrNone,
  endTime: momentOrNone,
  duration: z.coerce.number().optional(),
  relationWorkflowId: text(64),
})

export const newApproval = z.object({
  workflowTemplateId: id,
  extendTitle: z.string().trim().min(1).max(200),
  extendAmount: z.coerce.string().max(100).optional(),
  extendAmountLabel: z.string().max(100).optional(),
  urgency: z.coerce
    .number()
    .pipe(z.literal([0, 1, 2]))
    .default(0),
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
export type NewApproval = z.output<typeof newApproval>

const rejection = z.object({
  status: z.literal(3),
  workflowDetailId: id,
  rebutReason: z.string().trim().min(2).max(200),
})
const pass = z.object({
  status: z.literal(2),
  workflowDetailId: id,
  completionProgress: z.coerce.number().int().min(1).max(100),
  voucher: text(20_000),
  timeoutTime: text(100),
})
export const decision = z.discriminatedUnion('status', [pass, rejection])
export type Decision = z.output<typeof decision>

export const completion = z.object({
  workflowDetailId: id,
  specialApproval: z.coerce.number().pipe(z.literal([0, 1])),
})

const code = z.coerce
  .number()
  .optional()
  // The app asks for all with 0.
  .transform(value => value || undefined)
const dayText = z.string().regex(/^\d{4}-\d\d-\d\d/)
export const search = listQuery({
  operation: z.coerce.number().pipe(z.literal([1, 2, 3, 4])),
  status: code,
  workflowType: code,
  keyword: z.string().optional(),
  startTime: dayText.optional(),
  endTime: dayText.optional(),
})
export type Search = z.output<typeof search>

export const templateSearch = listQuery({ workflowTemplateName: z.string().optional(), workflowType: code })
