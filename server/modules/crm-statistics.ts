import { Hono } from 'hono'
import { ok, query } from '../answers'
import { scope, Statistics } from '../crm/statistics'
import type { CompanyEnv, Services } from '../services'

/** The figures of the CRM, for all colleagues. */
export function routes(services: Services) {
  const statistics = new Statistics(services)

  return new Hono<CompanyEnv>()
    .get('/report/getCustomerCount', async c =>
      ok(c, await statistics.customers(c.get('user'), query(c, scope))),
    )
    .get('/report/getOrderCount', async c => ok(c, await statistics.orders(c.get('user'), query(c, scope))))
    .get('/report/getContractCount', c => ok(c, statistics.contracts(c.get('user'), query(c, scope))))
    .get('/report/getQuotation', c => ok(c, statistics.quotations(c.get('user'), query(c, scope))))
}
