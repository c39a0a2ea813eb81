import { Hono } from 'hono'
import { body, change, ok } from '../answers'
import { contractsOf } from '../crm/contracts/contracts'
import { contractDecision, contractForm, contractSearch } from '../crm/contracts/requests'
import { customersOf } from '../crm/customers'
import type { CompanyEnv, Services } from '../services'

/** What the company offers its customers and agrees with them. */
export function routes(services: Services) {
  const { readable } = customersOf(services)
  const contracts = contractsOf(services)
  services.search.add('合同', { records: contracts.records, readable })

  return new Hono<CompanyEnv>()
    .post('/contract/contractPage', async c =>
      ok(c, contracts.list(c.get('user'), await body(c, contractSearch))),
    )
    .get('/contract/contractList/:customerId', c =>
      ok(c, contracts.names(c.get('user'), c.req.param('customerId'))),
    )
    .get('/contract/contractTip', c => ok(c, contracts.audits.badges(c.get('user'))))
    .get('/contract/getContractById/:id', c => ok(c, contracts.get(c.get('user'), c.req.param('id'))))
    .put('/contract/addOrUpdate', async c => {
      const form = await body(c, contractForm)
      return change(c, () => contracts.save(c.get('user'), form))
    })
    .put('/contract/contractStatusChange', async c => {
      const { contractId, ...decision } = await body(c, contractDecision)
      return change(c, () => contracts.decide(c.get('user'), contractId, decision))
    })
    .get('/contract/delContractById/:id', c =>
      change(c, () => contracts.remove(c.get('user'), c.req.param('id'))),
    )
}
