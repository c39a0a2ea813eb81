import { z } from 'zod'
import { listQuery } from '../http/responses'
import { day, files, requiredText, id, idOrNone, moment, oneOf, numberFilter, text } from '../http/fields'

/** Numbers that users type arrive as texts. */
const number = z
  .union([z.number(), z.string().trim().min(1).transform(Number)])
  .pipe(z.number().min(-1e15).max(1e15))
const amount = number.pipe(z.number().min(0))
const note = text(2000)

const targetFields = z.object({
  title: requiredText(200),
  targetAmount: amount,
  targetAmountNote: note,
  sprintAmount: amount,
  sprintAmountNote: note,
  dareAmount: amount,
  dareAmountNote: note,
  amountUnit: oneOf(1, 2, 3, 4, 5, 6),
  amountProportion: amount,
  headUserId: id,
  startTime: moment,
  endTime: moment,
  content: requiredText(100_000),
  annex: files,
  createSubtarget: oneOf(0, 1),
  isNeedCheck: oneOf(1, 2),
})
export type TargetFields = z.output<typeof targetFields>

export const newTargetForm = targetFields.extend({
  subTargetPlans: z.array(targetFields).max(500).default([]),
})
export type NewTargetForm = z.output<typeof newTargetForm>

const part = targetFields.extend({ targetPlanId: idOrNone })
/** The values when the form was opened. `headUserId` is empty if that person has left. */
const loadedPart = part.extend({ headUserId: idOrNone })

export const changedTargetForm = part.extend({
  targetPlanId: id,
  subTargetPlans: z.array(part).max(500).default([]),
  loaded: loadedPart.extend({ subTargetPlans: z.array(loadedPart).max(500).default([]) }),
})
export type ChangedTargetForm = z.output<typeof changedTargetForm>

export const targetsQuery = listQuery({
  title: z.string().optional(),
  headUserId: id.optional(),
  createUserId: id.optional(),
  startTime: z.union([day, moment]).optional(),
  endTime: z.union([day, moment]).optional(),
  status: numberFilter,
})
export type TargetsQuery = z.output<typeof targetsQuery>

export const progressForm = z.object({
  targetPlanId: id,
  doneTargetAmout: number,
  /** Only for targets whose progress counts as a percentage in their parent. */
  doneRatioTargetAmount: z.union([z.literal(''), number]).default(''),
  remark: note,
  voucher: files,
})
export type ProgressForm = z.output<typeof progressForm>

export const progressQuery = listQuery({ targetPlanId: id, status: numberFilter })

export const checkForm = z.object({ targetPlanExecuteRecordId: id, status: oneOf(2, 3) })
