import { z } from 'zod'
import { roundToCents } from '../../src/app/formatting/money'
import { listQuery } from '../http/responses'
import { orderPlatforms } from '../dictionaries/customers'
import { day, files, requiredText, id, idOrNone, idsOrNone, moment, oneOf, text } from '../http/fields'
import { orderLinesForm } from './orderLines'
import { decision, upToOrNone, upTo, version } from './commonFields'

const dayOrNone = z
  .union([z.literal('').nullable(), day])
  .optional()
  .transform(value => value ?? '')

/** A draft only needs a name. */
const orderDraft = z.object({
  isStorageStatus: z.literal(1),
  orderInfoId: idOrNone,
  orderName: requiredText(100),
  platformCode: upToOrNone(orderPlatforms.length),
  orderCode: text(50),
  customerId: idOrNone,
  customerUserId: idOrNone,
  orderDetailList: orderLinesForm,
  signingTime: dayOrNone,
  startTime: dayOrNone,
  endTime: dayOrNone,
  paymentMethod: upToOrNone(6),
  orderStatus: upToOrNone(4),
  contractId: idOrNone,
  annex: files,
  remark: text(5000),
})
export type OrderDraft = z.output<typeof orderDraft>

const completeOrder = orderDraft
  .extend({
    isStorageStatus: z.literal(0),
    platformCode: upTo(orderPlatforms.length),
    customerId: id,
    customerUserId: id,
    signingTime: day,
    startTime: day,
    endTime: day,
    paymentMethod: upTo(6),
    orderStatus: upTo(4),
    contractId: id,
    version,
  })
  .refine(({ startTime, endTime }) => startTime <= endTime, '开始时间必须小于结束时间')
export type OrderForm = z.output<typeof completeOrder>

export const orderForm = z.discriminatedUnion('isStorageStatus', [completeOrder, orderDraft])

export const orderSearch = listQuery({
  queryType: z.coerce.number(),
  isStorageStatus: oneOf(0, 1).default(0),
  customerId: id.optional(),
  orderName: z.string().max(100).optional(),
  startTime: moment.optional(),
  endTime: moment.optional(),
})
export type OrderSearch = z.output<typeof orderSearch>

export const orderDecision = decision.extend({ orderInfoId: id })

/** In yuan. */
const income = z.coerce.number().max(1e12).transform(roundToCents).pipe(z.number().positive())

export const paymentPlanForm = z.object({
  orderInfoId: id,
  planName: requiredText(100),
  collectionAmount: income,
  planCollectionTime: day,
  period: upTo(1000),
  collectionMethod: upTo(6),
  remark: text(5000),
  isReminder: oneOf(0, 1),
  reminderIds: idsOrNone,
  reminderTimes: text(1000)
    .transform(times => times.split(',').filter(Boolean))
    .pipe(z.array(moment).max(20)),
})
export type PaymentPlan = z.output<typeof paymentPlanForm>

export const paymentForm = z.object({
  /** The id of the payment plan. */
  orderCollectionPlanId: id,
  collectionAmount: income,
  collectionTime: day,
  collectionMethod: upTo(6),
  remark: text(5000),
  credential: files.refine(list => list, '请上传回款凭证'),
})
export type Payment = z.output<typeof paymentForm>
