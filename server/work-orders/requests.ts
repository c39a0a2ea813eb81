import { z } from 'zod'
import { periodProblem } from '../../src/components/fields/period'
import { repetitionProblem } from '../../src/features/work-orders/rules'
import { listQuery, Refused } from '../http/responses'
import {
  files,
  requiredText,
  id,
  ids,
  idsOrNone,
  moment,
  momentOrNone,
  oneOf,
  text,
  maxTextLength,
} from '../http/fields'
import type { WorkOrderForm } from './series'

const timeOfDay = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/)
  .default('')
const numberUpTo = (max: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(1).max(max)])
    .default('')
    .transform(value => value ?? '')

const textFields = {
  title: requiredText(500),
  description: text(maxTextLength),
  attachment: files,
  cooperativeFile: files,
}

export const orderForm = z.object({
  ...textFields,
  type: oneOf(1, 2, 3).default(3),
  principal: ids,
  carbon: idsOrNone,
  isNeedVoucher: oneOf(1, 2).default(1),
  hasLimit: oneOf(1, 2),
  startTime: momentOrNone,
  endTime: momentOrNone,
  isRepetition: oneOf(1, 2),
  timeType: oneOf(1, 2, 3).default(1),
  repetitionStartTime: timeOfDay,
  repetitionEndTime: timeOfDay,
  skipDayOfWeek: idsOrNone.transform(days => days.map(Number)),
  repetitionStartWeekday: numberUpTo(7),
  repetitionEndWeekday: numberUpTo(7),
  repetitionStartDate: numberUpTo(32),
  repetitionEndDate: numberUpTo(32),
})

const timeFields = { startTime: momentOrNone, endTime: momentOrNone }
export const periodForm = z.object({ workOrderDetailId: id, ...timeFields })

/** `problem` is the message of a failed check, or empty. */
export function refuseIf(problem: string) {
  if (problem) throw new Refused(problem)
}

/** Runs the checks of the app's form. Without a time limit, the period is removed. */
export function checkOrder(form: z.output<typeof orderForm>): WorkOrderForm {
  if (!form.principal.length) throw new Refused('请选择负责人')
  refuseIf(repetitionProblem(form))
  if (form.hasLimit === 2) return { ...form, startTime: '', endTime: '' }
  refuseIf(periodProblem(form))
  return form
}

export const editForm = z.object({
  workOrderDetailId: id,
  workOrderId: id.nullish(),
  type: z.literal(3).optional(),
  ...textFields,
  ...timeFields,
})
export const principalsForm = z.object({
  workOrderDetailId: id,
  type: oneOf(1, 2),
  principalIds: z.array(id).min(1).max(5000),
})
export const transferForm = z.object({
  workOrderDetailPrincipalId: id,
  newPrincipal: id,
  isPerpetual: oneOf(1, 2),
})
export const reportForm = z.object({
  workOrderDetailPrincipalId: id,
  schedule: z.coerce.number().int().min(1).max(100),
  remark: text(5000),
  voucher: files,
})
const stars = z.coerce.number().int().min(1).max(5)
export const scoresForm = z.object({
  workOrderDetailPrincipalId: id,
  qualityScore: stars,
  responseSpeed: stars,
  resourceful: stars,
})

const types = ids.transform(values => values.map(Number)).pipe(z.array(z.literal([1, 2, 3])))
export const workOrdersQuery = listQuery({
  showType: oneOf(1, 2, 3, 4, 5).default(4),
  status: oneOf(1, 2, 3, 4, 5, 6).optional(),
  type: types.optional(),
  typeArray: types.optional(),
  title: z.string().optional(),
  hasCooperativeFile: oneOf(1, 2).optional(),
  isRepetition: oneOf(1, 2).optional(),
  initiator: ids.optional(),
  principal: ids.optional(),
  startTime: moment.optional(),
  endTime: moment.optional(),
}).transform(({ typeArray, ...query }) => ({ ...query, type: typeArray ?? query.type }))
