import { Hono } from 'hono'
import { body, change, ok } from '../http/responses'
import { orderDecision, orderForm, orderSearch, paymentForm, paymentPlanForm } from '../crm/orderRequests'
import { repairStuckOrders, ordersOf } from '../crm/orders'
import { seedOrders } from '../crm/orderSamples'
import { paymentsOf } from '../crm/payments'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const orders = ordersOf(services)
  const payments = paymentsOf(services)

  return new Hono<RouteEnv>()
    .post('/order/orderPagelist', async c => ok(c, orders.list(c.get('user'), await body(c, orderSearch))))
    .get('/order/orderTip', c => ok(c, orders.audits.badges(c.get('user'))))
    .get('/order/orderInfoById/:id', c => ok(c, orders.get(c.get('user'), c.req.param('id'))))
    .put('/order/orderInfoAddOrUpd', async c => {
      const form = await body(c, orderForm)
      const save = (added?: string) =>
        form.isStorageStatus
          ? orders.saveDraft(c.get('user'), form, added)
          : orders.save(c.get('user'), form, added)
      return change(c, save, { onResubmit: save })
    })
    .put('/order/orderStatusChange', async c => {
      const { orderInfoId, ...decision } = await body(c, orderDecision)
      return change(c, () => orders.decide(c.get('user'), orderInfoId, decision))
    })
    .post('/order/cancel/:id', c => change(c, () => orders.cancel(c.get('user'), c.req.param('id'))))
    .post('/order/done/:id', c => change(c, () => orders.finish(c.get('user'), c.req.param('id'))))
    .delete('/order/delete/:id', c => change(c, () => orders.remove(c.get('user'), c.req.param('id'))))
    .put('/order/collectionPlanAddOrUpd', async c => {
      const plan = await body(c, paymentPlanForm)
      return change(c, () => payments.addPlan(c.get('user'), plan), {
        onResubmit: () => payments.replacePlan(c.get('user'), plan),
      })
    })
    .get('/order/collectionPlanFlowSelect/:id', c =>
      ok(c, { data: payments.plan(c.get('user'), c.req.param('id')) }),
    )
    .put('/order/collectionPlanFlowSubmit', async c => {
      const received = await body(c, paymentForm)
      return change(c, () => payments.pay(c.get('user'), received), {
        onResubmit: id => payments.replacePayment(c.get('user'), id, received),
      })
    })
}

export const migrations = { 'orders that were stuck': repairStuckOrders }
export const companyMigrations = { 'order samples': seedOrders }
