import { z } from 'zod'
import { formatDate } from '../../src/app/dates'
import { periodProblem } from '../../src/components/fields/period'
import { repetitionProblem } from '../../src/features/work-orders/rules'
import { listQuery, readJson, Refused } from '../answers'
import type { Order } from './series'

/** What requests about work orders have to look like. */

export const id = z.coerce.string().min(1).max(64)
const oneOrTwo = z.coerce.number().pipe(z.literal([1, 2]))
const text = (most: number) =>
  z
    .string()
    .max(most)
    .nullish()
    .transform(value => value ?? '')
const fileList = z.array(z.looseObject({ name: z.string(), url: z.string() }))
/** JSON text of a list of files; nothing for an empty one. */
const files = text(100_000)
  .refine(value => !value || fileList.safeParse(readJson(value)).success)
  .transform(value => (value === '[]' ? '' : value))
/** Nothing, or a time that exists: the 31st of June becomes another day when it is read. */
const moment = z
  .string()
  .refine(value => !value || formatDate(value) === value)
  .default('')
const timeOfDay = z
  .string()
  .regex(/^(([01]\d|2[0-3]):[0-5]\d)?$/)
  .default('')
const number = (most: number) =>
  z
    .union([z.literal('').nullable(), z.coerce.number().int().min(1).max(most)])
    .default('')
    .transform(value => value ?? '')
const list = z
  .string()
  .max(100_000)
  .nullish()
  .transform(value => value?.split(',').filter(Boolean) ?? [])

const texts = {
  title: z.string().trim().min(1).max(500),
  description: text(1_000_000),
  attachment: files,
  cooperativeFile: files,
}

export const order = z.object({
  ...texts,
  type: z.coerce
    .number()
    .pipe(z.literal([1, 2, 3]))
    .default(3),
  principal: list,
  carbon: list,
  isNeedVoucher: oneOrTwo.default(1),
  hasLimit: oneOrTwo,
  startTime: moment,
  endTime: moment,
  isRepetition: oneOrTwo,
  timeType: z.coerce
    .number()
    .pipe(z.literal([1, 2, 3]))
    .default(1),
  repetitionStartTime: timeOfDay,
  repetitionEndTime: timeOfDay,
  skipDayOfWeek: list.transform(days => days.map(Number)),
  repetitionStartWeekday: number(7),
  repetitionEndWeekday: number(7),
  repetitionStartDate: number(32),
  repetitionEndDate: number(32),
})

const times = { startTime: moment, endTime: moment }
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
  type: oneOrTwo,
  principalIds: z.array(id).min(1).max(5000),
})
export const transfer = z.object({ workOrderDetailPrincipalId: id, newPrincipal: id, isPerpetual: oneOrTwo })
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

const code = <Code extends number>(codes: readonly Code[]) => z.coerce.number().pipe(z.literal(codes))
const ids = z.string().transform(value => value.split(','))
const types = ids.transform(values => values.map(Number)).pipe(z.array(z.literal([1, 2, 3])))
export const search = listQuery({
  showType: code([1, 2, 3, 4, 5]).default(4),
  status: code([1, 2, 3, 4, 5, 6]).optional(),
  type: types.optional(),
  typeArray: types.optional(),
  title: z.string().optional(),
  hasCooperativeFile: oneOrTwo.optional(),
  isRepetition: oneOrTwo.optional(),
  initiator: ids.optional(),
  principal: ids.optional(),
  startTime: moment.optional(),
  endTime: moment.optional(),
}).transform(({ typeArray, ...query }) => ({ ...query, type: typeArray ?? query.type }))
