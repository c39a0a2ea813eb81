import { Hono, type Context } from 'hono'
import { z } from 'zod'
import { formatDate } from '../../src/app/dates'
import { periodProblem } from '../../src/components/fields/period'
import { repetitionProblem } from '../../src/features/work-orders/rules'
import { body, ok, readJson, Refused } from '../answers'
import type { CompanyEnv, Services } from '../services'
import { seedWorkOrders } from '../work-orders/seed'
import type { Order } from '../work-orders/series'
import { WorkOrders } from '../work-orders/workOrders'

const id = z.coerce.string().min(1).max(64)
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
const scores = z.object({
  workOrderDetailPrincipalId: id,
  qualityScore: stars,
  responseSpeed: stars,
  resourceful: stars,
})

const me = (c: Context<CompanyEnv>) => c.get('user').userId

/** Work orders, flash notes and questions. */
export function routes(services: Services) {
  const orders = new WorkOrders(services)

  /** All or nothing; what is due at once happens at once. */
  function change(c: Context, work: () => unknown) {
    const answer = services.db.transaction(work)()
    services.agenda.run()
    return ok(c, answer)
  }

  return new Hono<CompanyEnv>()
    .get('/workOrder/queryWorkOrderDetailList', c => ok(c, orders.list(me(c), c.req.query())))
    .get('/workOrder/getWorkOrderStatisticsForStatus', c => ok(c, orders.counts(me(c), c.req.query())))
    .get('/workOrder/workOrderDetailCount', c => ok(c, orders.counts(me(c), c.req.query()).total))
    .get('/workOrder/getWorkOrderShowTypeTotal', c => {
      const count = (showType: string) => orders.counts(me(c), { ...c.req.query(), showType })
      return ok(c, { initiator: count('1'), principal: count('2'), carbon: { total: count('3').total } })
    })
    .get('/workOrder/queryByWorkOrderDetailId/:id', c => ok(c, orders.get(me(c), c.req.param('id'))))
    .get('/workOrder/getWorkOrderById/:id', c => ok(c, orders.series.form(me(c), c.req.param('id'))))
    .get('/workOrder/queryTransferByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.transfers(me(c), c.req.param('id'))),
    )
    .get('/workOrder/queryByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.reports(me(c), c.req.param('id'))),
    )
    .post('/workOrder/insertByAddBo', async c => {
      const form = checked(await body(c, order))
      return change(c, () => orders.series.create(me(c), form))
    })
    .put('/workOrder/updateByWorkOrder', async c => {
      const { workOrderId, ...form } = await body(c, order.extend({ workOrderId: id }))
      return change(c, () => orders.series.update(me(c), workOrderId, checked(form)))
    })
    .put('/workOrder/modifyToWorkOrder', async c => {
      const { workOrderDetailId, workOrderId, type, startTime, endTime, ...content } = await body(c, edited)
      if (type) refuseFor(periodProblem({ startTime, endTime }))
      return change(c, () =>
        type
          ? orders.convert(me(c), workOrderDetailId, { startTime, endTime })
          : orders.edit(me(c), workOrderDetailId, content, !!workOrderId),
      )
    })
    .post('/workOrder/modifyWorkOrderCycle', async c => {
      const { workOrderDetailId, ...times } = await body(c, z.object({ workOrderDetailId: id, ...period }))
      refuseFor(periodProblem(times))
      return change(c, () => orders.changePeriod(me(c), workOrderDetailId, times))
    })
    .put('/workOrder/markEmphasis/:id', c => change(c, () => orders.mark(me(c), c.req.param('id'), true)))
    .put('/workOrder/deEmphasis/:id', c => change(c, () => orders.mark(me(c), c.req.param('id'), false)))
    .delete('/workOrder/delTWorkOrderDetail/:id', c =>
      change(c, () => orders.remove(me(c), c.req.param('id'), false)),
    )
    .delete('/workOrder/delTWorkOrder/:id', c =>
      change(c, () => orders.remove(me(c), c.req.param('id'), true)),
    )
    .post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', async c => {
      const { workOrderDetailId, type, principalIds } = await body(c, people)
      return change(c, () =>
        type === 1
          ? orders.addPrincipals(me(c), workOrderDetailId, principalIds)
          : orders.removePrincipals(me(c), workOrderDetailId, principalIds),
      )
    })
    .put('/workOrder/workOrderDetailPrincipalTransfer', async c => {
      const { workOrderDetailPrincipalId, newPrincipal, isPerpetual } = await body(c, transfer)
      return change(c, () =>
        orders.transfer(me(c), workOrderDetailPrincipalId, newPrincipal, isPerpetual === 2),
      )
    })
    .put('/workOrder/addPrincipalSchedule', async c => {
      const { workOrderDetailPrincipalId, ...progress } = await body(c, report)
      return change(c, () => orders.report(me(c), workOrderDetailPrincipalId, progress))
    })
    .put('/workOrder/workOrderDetailPrincipalScore', async c => {
      const { workOrderDetailPrincipalId, ...given } = await body(c, scores)
      return change(c, () => orders.score(me(c), workOrderDetailPrincipalId, given))
    })
    .put('/workOrder/workOrderDetailPrincipalCancel/:id', c =>
      change(c, () => orders.cancel(me(c), c.req.param('id'))),
    )
}

export const steps = { 'work order samples': seedWorkOrders }
