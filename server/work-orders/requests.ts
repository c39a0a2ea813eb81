import { z } from 'zod'
import { periodProblem } from '../../src/components/fields/period'
import { repetitionProblem } from '../../src/features/work-orders/rules'
import { listQuery, Refused } from '../answers'
import {
  files,
  filled,
  id,
  ids,
  idsOrNone,
  moment,
  momentOrNone,
  oneOf,
  text,
  maxTextLength,
} from '../fields'
import type { Order } from './series'

/** What requests about work orders have to look like. */

const timeOfDay = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/)
  .default('')
const number = (most: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(1).max(most)])
    .default('')
    .transform(value => value ?? '')

const texts = {
  title: filled(500),
  description: text(maxTextLength),
  attachment: files,
  cooperativeFile: files,
}

export const order = z.object({
  ...texts,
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
  repetitionStartWeekday: number(7),
  repetitionEndWeekday: number(7),
  repetitionStartDate: number(32),
  repetitionEndDate: number(32),
})

const times = { startTime: momentOrNone, endTime: momentOrNone }
export const period = z.object({ workOrderDetailId: id, ...times })

/** Refuses with the problem that a check has found. */
export function refuseFor(problem: string) {
  if (problem) throw new Refused(problem)
}

/** The same checks as in the phone's form. Without a time limit there is no period. */
export function checked(form: z.output<typeof order>): Order {
  if (!form.principal.length) throw new Refused('请选择负责人')
  refuseFor(repetitionProblem(form))
  if (form.hasLimit === 2) return { ...form, startTime: '', endTime: '' }
  refuseFor(periodProblem(form))
  return form
}

export const edited = z.object({
  workOrderDetailId: id,
  workOrderId: id.nullish(),
  type: z.literal(3).optional(),
  ...texts,
  ...times,
})
export const people = z.object({
  workOrderDetailId: id,
  type: oneOf(1, 2),
  principalIds: z.array(id).min(1).max(5000),
})
export const transfer = z.object({
  workOrderDetailPrincipalId: id,
  newPrincipal: id,
  isPerpetual: oneOf(1, 2),
})
export const report = z.object({
  workOrderDetailPrincipalId: id,
  schedule: z.coerce.number().int().min(1).max(100),
  remark: text(5000),
  voucher: files,
})
const stars = z.coerce.number().int().min(1).max(5)
export const scores = z.object({
  workOrderDetailPrincipalId: id,
  qualityScore: stars,
  responseSpeed: stars,
  resourceful: stars,
})

const types = ids.transform(values => values.map(Number)).pipe(z.array(z.literal([1, 2, 3])))
export const search = listQuery({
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
