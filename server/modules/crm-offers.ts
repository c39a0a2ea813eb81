import { Hono } from 'hono'
import { body, change, ok } from '../http/responses'
import { contractDecision, contractForm, contractSearch, contractsOf } from '../crm/contracts'
import { seedOffers } from '../crm/offerSamples'
import { quotationDecision, quotationForm, quotationSearch, quotationsOf } from '../crm/quotations'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const contracts = contractsOf(services)
  const quotations = quotationsOf(services)

  return new Hono<RouteEnv>()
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
      const save = (added?: string) => contracts.save(c.get('user'), form, added)
      return change(c, save, { onResubmit: save })
    })
    .put('/contract/contractStatusChange', async c => {
      const { contractId, ...decision } = await body(c, contractDecision)
      return change(c, () => contracts.decide(c.get('user'), contractId, decision))
    })
    .get('/contract/delContractById/:id', c =>
      change(c, () => contracts.remove(c.get('user'), c.req.param('id'))),
    )
    .post('/quotation/quotationPage', async c =>
      ok(c, { data: quotations.list(c.get('user'), await body(c, quotationSearch)) }),
    )
    .get('/quotation/quotationTip', c => ok(c, quotations.audits.badges(c.get('user'))))
    .get('/quotation/getQuotationById/:id', c => ok(c, quotations.get(c.get('user'), c.req.param('id'))))
    .put('/quotation/quotationAddOrUpdBo', async c => {
      const form = await body(c, quotationForm)
      const save = (added?: string) => quotations.save(c.get('user'), form, added)
      return change(c, save, { onResubmit: save })
    })
    .put('/quotation/quotationStatusChange', async c => {
      const { quotationId, ...decision } = await body(c, quotationDecision)
      return change(c, () => quotations.decide(c.get('user'), quotationId, decision))
    })
    .delete('/quotation/delQuotaionById/:id', c =>
      change(c, () => quotations.remove(c.get('user'), c.req.param('id'))),
    )
}

export const companyMigrations = { 'contract and quotation samples': seedOffers }
