import { Hono } from 'hono'
import { ok, query } from '../http/responses'
import { statisticsQuery, Statistics } from '../crm/statistics'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const statistics = new Statistics(services)

  return new Hono<RouteEnv>()
    .get('/report/getCustomerCount', async c =>
      ok(c, await statistics.customers(c.get('user'), query(c, statisticsQuery))),
    )
    .get('/report/getOrderCount', async c =>
      ok(c, await statistics.orders(c.get('user'), query(c, statisticsQuery))),
    )
    .get('/report/getContractCount', c =>
      ok(c, statistics.contracts(c.get('user'), query(c, statisticsQuery))),
    )
    .get('/report/getQuotation', c => ok(c, statistics.quotations(c.get('user'), query(c, statisticsQuery))))
}
