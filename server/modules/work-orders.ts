import { Hono } from 'hono'
import { z } from 'zod'
import { periodProblem, repetitionProblem } from '../../src/features/work-orders/workOrderForm'
import { body, ok, Refused } from '../answers'
import type { CompanyEnv, Services } from '../services'
import { seedWorkOrders } from '../work-orders/seed'
import { WorkOrders, type Order } from '../work-orders/workOrders'

const id = z.coerce.string().min(1).max(64)
const oneOrTwo = z.coerce.number().pipe(z.literal([1, 2]))
const text = (most: number) =>
  z
    .string()
    .max(most)
    .nullish()
    .transform(value => value ?? '')
/** JSON text of a list; nothing for an empty one. */
const files = text(100_000).transform(value => (value === '[]' ? '' : value))
const moment = z.union([z.literal(''), z.string().regex(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)]).default('')
const timeOfDay = z.union([z.literal(''), z.string().regex(/^\d\d:\d\d$/)]).default('')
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

const order = z.object({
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

const period = { startTime: moment, endTime: moment }

/** Refuses with the problem that a check has found. */
function refuseFor(problem: string) {
  if (problem) throw new Refused(problem)
}

/** The rules of the form, for whoever sends something else. */
function checked(form: z.output<typeof order>): Order {
  if (!form.principal.length) throw new Refused('请选择负责人')
  refuseFor(repetitionProblem(form))
  if (form.hasLimit === 2) return { ...form, startTime: '', endTime: '' }
  refuseFor(periodProblem(form))
  return form
}

const edited = z.object({
  workOrderDetailId: id,
  workOrderId: id.nullish(),
  type: z.literal(3).optional(),
  isNeedVoucher: oneOrTwo.optional(),
  ...texts,
  ...period,
})
const people = z.object({
  workOrderDetailId: id,
  type: oneOrTwo,
  principalIds: z.array(id).min(1).max(5000),
})
const transfer = z.object({ workOrderDetailPrincipalId: id, newPrincipal: id, isPerpetual: oneOrTwo })
const report = z.object({
  workOrderDetailPrincipalId: id,
  schedule: z.coerce.number().int().min(1).max(100),
  remark: text(5000),
  voucher: files,
})
const stars = z.coerce.number().int().min(1).max(5)
const scores = z.object({ qualityScore: stars, responseSpeed: stars, resourceful: stars })

/** Work orders, flash notes and questions. */
export function routes(services: Services) {
  const orders = new WorkOrders(services)

  /** All or nothing; what is due at once happens at once. */
  function change<T>(work: () => T) {
    const result = services.db.transaction(work)()
    services.agenda.run()
    return result
  }

  return new Hono<CompanyEnv>()
    .get('/workOrder/queryWorkOrderDetailList', c => ok(c, orders.list(c.get('user').userId, c.req.query())))
    .get('/workOrder/getWorkOrderStatisticsForStatus', c =>
      ok(c, orders.counts(c.get('user').userId, c.req.query())),
    )
    .get('/workOrder/workOrderDetailCount', c =>
      ok(c, orders.counts(c.get('user').userId, c.req.query()).total),
    )
    .get('/workOrder/getWorkOrderShowTypeTotal', c => {
      const count = (showType: string) => orders.counts(c.get('user').userId, { ...c.req.query(), showType })
      return ok(c, { initiator: count('1'), principal: count('2'), carbon: { total: count('3').total } })
    })
    .get('/workOrder/queryByWorkOrderDetailId/:id', c => {
      const { userId } = c.get('user')
      return ok(c, orders.show(userId, orders.find(userId, c.req.param('id'))))
    })
    .get('/workOrder/getWorkOrderById/:id', c => ok(c, orders.order(c.get('user').userId, c.req.param('id'))))
    .get('/workOrder/queryTransferByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.transfers(c.get('user').userId, c.req.param('id'))),
    )
    .get('/workOrder/queryByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.reports(c.get('user').userId, c.req.param('id'))),
    )
    .post('/workOrder/insertByAddBo', async c => {
      const form = checked(await body(c, order))
      return ok(
        c,
        change(() => orders.create(c.get('user').userId, form)),
      )
    })
    .put('/workOrder/updateByWorkOrder', async c => {
      const { workOrderId, ...form } = await body(c, order.extend({ workOrderId: id }))
      change(() => orders.update(c.get('user').userId, workOrderId, checked(form)))
      return ok(c)
    })
    .put('/workOrder/modifyToWorkOrder', async c => {
      const { userId } = c.get('user')
      const { workOrderDetailId, workOrderId, type, startTime, endTime, ...content } = await body(c, edited)
      if (type) refuseFor(periodProblem({ startTime, endTime }))
      change(() =>
        type
          ? orders.convert(userId, workOrderDetailId, content, { startTime, endTime })
          : orders.edit(userId, workOrderDetailId, content, !!workOrderId),
      )
      return ok(c)
    })
    .post('/workOrder/modifyWorkOrderCycle', async c => {
      const { workOrderDetailId, ...times } = await body(c, z.object({ workOrderDetailId: id, ...period }))
      refuseFor(periodProblem(times))
      change(() => orders.changePeriod(c.get('user').userId, workOrderDetailId, times))
      return ok(c)
    })
    .put('/workOrder/markEmphasis/:id', c => {
      change(() => orders.mark(c.get('user').userId, c.req.param('id'), true))
      return ok(c)
    })
    .put('/workOrder/deEmphasis/:id', c => {
      change(() => orders.mark(c.get('user').userId, c.req.param('id'), false))
      return ok(c)
    })
    .delete('/workOrder/delTWorkOrderDetail/:id', c => {
      change(() => orders.remove(c.get('user').userId, c.req.param('id')))
      return ok(c)
    })
    .delete('/workOrder/delTWorkOrder/:id', c => {
      change(() => orders.removeOrder(c.get('user').userId, c.req.param('id')))
      return ok(c)
    })
    .post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', async c => {
      const { workOrderDetailId, type, principalIds } = await body(c, people)
      change(() =>
        type === 1
          ? orders.addPrincipals(c.get('user').userId, workOrderDetailId, principalIds)
          : orders.removePrincipals(c.get('user').userId, workOrderDetailId, principalIds),
      )
      return ok(c)
    })
    .put('/workOrder/workOrderDetailPrincipalTransfer', async c => {
      const { workOrderDetailPrincipalId, newPrincipal, isPerpetual } = await body(c, transfer)
      change(() =>
        orders.transfer(c.get('user').userId, workOrderDetailPrincipalId, newPrincipal, isPerpetual === 2),
      )
      return ok(c)
    })
    .put('/workOrder/addPrincipalSchedule', async c => {
      const { workOrderDetailPrincipalId, ...progress } = await body(c, report)
      change(() => orders.report(c.get('user').userId, workOrderDetailPrincipalId, progress))
      return ok(c)
    })
    .put('/workOrder/workOrderDetailPrincipalScore', async c => {
      const { workOrderDetailPrincipalId, ...given } = await body(
        c,
        scores.extend({ workOrderDetailPrincipalId: id }),
      )
      change(() => orders.score(c.get('user').userId, workOrderDetailPrincipalId, given))
      return ok(c)
    })
    .put('/workOrder/workOrderDetailPrincipalCancel/:id', c => {
      change(() => orders.cancel(c.get('user').userId, c.req.param('id')))
      return ok(c)
    })
}

export const seed = (services: Services) => seedWorkOrders(services)
