import { Hono } from 'hono'
import { body, change, ok, Refused } from '../http/responses'
import { customerDecision, customerForm, customerSearch, customersOf, handoverForm } from '../crm/customers'
import { seedProducts } from '../crm/productSeed'
import { seedCustomers } from '../crm/customerSamples'
import type { RouteEnv, Services } from '../services'

/** Paths of all CRM modules. Only colleagues may use them, not visitors. */
const crmPaths =
  'customer customerPersonnel customerFollowRecord visitingRecord contract quotation order orderPlatform product report'.split(
    ' ',
  )

export function guards({ people }: Services) {
  const crm = new Hono<RouteEnv>()
  for (const path of crmPaths)
    crm.use(`/${path}/*`, (c, next) => {
      const { userId, companyId } = c.get('user')
      if (!people.isColleague(userId, companyId)) throw new Refused('您不能查看公司的客户')
      return next()
    })
  return crm
}

/** Customers, and the pool of customers that nobody is responsible for. */
export function routes(services: Services) {
  const customers = customersOf(services)

  return new Hono<RouteEnv>()
    .post('/customer/v1/customerPage', async c =>
      ok(c, customers.list(c.get('user'), await body(c, customerSearch))),
    )
    .get('/customer/v1/customerlist', async c => ok(c, await customers.names(c.get('user'))))
    .get('/customer/v1/countTip', c => ok(c, customers.badges(c.get('user'))))
    .get('/customer/v1/getInfoById/:id', c => ok(c, customers.get(c.get('user'), c.req.param('id'))))
    .put('/customer/v1/customerAddOrUpd', async c => {
      const form = await body(c, customerForm)
      const save = (added?: string) => customers.save(c.get('user'), form, added)
      return change(c, save, { onResubmit: save })
    })
    .put('/customer/v1/statusChange', async c => {
      const { customerId, ...decision } = await body(c, customerDecision)
      return change(c, () => customers.decide(c.get('user'), customerId, decision))
    })
    .put('/customer/v1/customerChange', async c => {
      const { customerId, followUpPersonId } = await body(c, handoverForm)
      return change(c, () => customers.handOver(c.get('user'), customerId, followUpPersonId))
    })
    .get('/customer/v1/publicPoolTrans/:id', c =>
      change(c, () => customers.release(c.get('user'), c.req.param('id'))),
    )
    .get('/customer/v1/publicPoolCollection/:id', c =>
      change(c, () => customers.claim(c.get('user'), c.req.param('id'))),
    )
}

/** Products are created first, since samples of other CRM modules use them. */
export const companyMigrations = { products: seedProducts, 'customer samples': seedCustomers }
