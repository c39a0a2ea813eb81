import { Hono, type Context } from 'hono'
import { periodProblem } from '../../src/components/fields/period'
import { body, change, ok, okStream, streamPage, query, refuseResubmit } from '../http/responses'
import { id } from '../http/fields'
import type { RouteEnv, Services } from '../services'
import { seedWorkOrders } from '../work-orders/seed'
import {
  checkOrder,
  editForm,
  orderForm,
  principalsForm,
  periodForm,
  refuseIf,
  reportForm,
  scoresForm,
  workOrdersQuery,
  transferForm,
} from '../work-orders/requests'
import { workOrdersOf } from '../work-orders/workOrders'

const me = (c: Context<RouteEnv>) => c.get('user').userId

export function routes(services: Services) {
  const orders = workOrdersOf(services)

  return new Hono<RouteEnv>()
    .get('/workOrder/queryWorkOrderDetailList', c =>
      okStream(c, streamPage(orders.list(me(c), query(c, workOrdersQuery)))),
    )
    .get('/workOrder/getWorkOrderStatisticsForStatus', c =>
      ok(c, orders.counts(me(c), query(c, workOrdersQuery))),
    )
    .get('/workOrder/workOrderDetailCount', c => ok(c, orders.counts(me(c), query(c, workOrdersQuery)).total))
    .get('/workOrder/getWorkOrderShowTypeTotal', c => {
      const count = (showType: 1 | 2 | 3) => orders.counts(me(c), { ...query(c, workOrdersQuery), showType })
      return ok(c, { initiator: count(1), principal: count(2), carbon: { total: count(3).total } })
    })
    .get('/workOrder/queryByWorkOrderDetailId/:id', c =>
      ok(c, orders[c.req.query('inShort') ? 'getInShort' : 'get'](me(c), c.req.param('id'))),
    )
    .get('/workOrder/getWorkOrderById/:id', c => ok(c, orders.series.getForm(me(c), c.req.param('id'))))
    .get('/workOrder/queryTransferByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.transfers(me(c), c.req.param('id'))),
    )
    .get('/workOrder/queryByWorkOrderDetailPrincipalId/:id', c =>
      ok(c, orders.reports(me(c), c.req.param('id'))),
    )
    .post('/workOrder/insertByAddBo', async c => {
      const form = checkOrder(await body(c, orderForm))
      return change(c, () => orders.series.create(me(c), form), {
        onResubmit: id => orders.series.resubmit(me(c), id, form),
      })
    })
    .put('/workOrder/updateByWorkOrder', async c => {
      const { workOrderId, ...form } = await body(c, orderForm.extend({ workOrderId: id }))
      return change(c, () => orders.series.update(me(c), workOrderId, checkOrder(form)))
    })
    .put('/workOrder/modifyToWorkOrder', async c => {
      const { workOrderDetailId, workOrderId, type, startTime, endTime, ...content } = await body(c, editForm)
      if (type) refuseIf(periodProblem({ startTime, endTime }))
      const save = (isAgain = false) => {
        if (type) orders.convert(me(c), workOrderDetailId, { startTime, endTime }, isAgain)
        else orders.edit(me(c), workOrderDetailId, content, !!workOrderId)
        return workOrderDetailId
      }
      return change(c, save, { onResubmit: saved => save(saved === workOrderDetailId) })
    })
    .post('/workOrder/modifyWorkOrderCycle', async c => {
      const { workOrderDetailId, ...times } = await body(c, periodForm)
      refuseIf(periodProblem(times))
      const save = (isAgain = false) => {
        orders.changePeriod(me(c), workOrderDetailId, times, isAgain)
        return workOrderDetailId
      }
      return change(c, save, { onResubmit: saved => save(saved === workOrderDetailId) })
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
      const { workOrderDetailId, type, principalIds } = await body(c, principalsForm)
      if (type === 2) return change(c, () => orders.removePrincipals(me(c), workOrderDetailId, principalIds))
      const add = (former?: string[]) => orders.addPrincipals(me(c), workOrderDetailId, principalIds, former)
      return change(c, () => add(), { onResubmit: add })
    })
    .put('/workOrder/workOrderDetailPrincipalTransfer', async c => {
      const { workOrderDetailPrincipalId, newPrincipal, isPerpetual } = await body(c, transferForm)
      // A transfer can't be undone, since the new person responsible has already been notified.
      refuseResubmit(c)
      return change(c, () =>
        orders.transfer(me(c), workOrderDetailPrincipalId, newPrincipal, isPerpetual === 2),
      )
    })
    .put('/workOrder/addPrincipalSchedule', async c => {
      const { workOrderDetailPrincipalId, ...progress } = await body(c, reportForm)
      return change(
        c,
        () => {
          orders.report(me(c), workOrderDetailPrincipalId, progress)
          return workOrderDetailPrincipalId
        },
        { onResubmit: partId => orders.resubmitReport(me(c), partId, progress) },
      )
    })
    .put('/workOrder/workOrderDetailPrincipalScore', async c => {
      const { workOrderDetailPrincipalId, ...given } = await body(c, scoresForm)
      const save = (isAgain = false) => {
        orders.score(me(c), workOrderDetailPrincipalId, given, isAgain)
        return workOrderDetailPrincipalId
      }
      return change(c, save, { onResubmit: saved => save(saved === workOrderDetailPrincipalId) })
    })
    .put('/workOrder/workOrderDetailPrincipalCancel/:id', c =>
      change(c, () => orders.cancel(me(c), c.req.param('id'))),
    )
}

export const migrations = {
  'work orders listed by status': migrateStatuses,
  'work orders for oneself': (services: Services) => workOrdersOf(services).refreshAll(),
  'work order samples': seedWorkOrders,
}

/** Adds a status to work orders of earlier versions, and removes the table that listed them. */
function migrateStatuses(services: Services) {
  workOrdersOf(services).refreshAll()
  services.db.exec('drop table if exists work_order_role')
}
