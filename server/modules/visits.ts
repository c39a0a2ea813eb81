import { Hono } from 'hono'
import { body, change, ok } from '../http/responses'
import { migrateVisits } from '../crm/migrateVisits'
import { peerAnswerForm, visitForm, visitSearch } from '../crm/visitRequests'
import { visitsOf } from '../crm/visits'
import { seedVisits } from '../crm/visitSamples'
import type { RouteEnv, Services } from '../services'

/** Visits to customers, and invitations to colleagues to come along. */
export function routes(services: Services) {
  const visits = visitsOf(services)

  return new Hono<RouteEnv>()
    .post('/visitingRecord/pageList', async c =>
      ok(c, visits.list(c.get('user'), await body(c, visitSearch))),
    )
    .get('/visitingRecord/visitingRecordDetail/:id', c => ok(c, visits.get(c.get('user'), c.req.param('id'))))
    .put('/visitingRecord/addOrUpd', async c => {
      const visit = await body(c, visitForm)
      const save = (added?: string) => visits.save(c.get('user'), visit, added)
      return change(c, save, { onResubmit: save })
    })
    .post('/visitingRecord/peersConfirm', async c => {
      const answer = await body(c, peerAnswerForm)
      return change(c, () => visits.answer(c.get('user').userId, answer))
    })
}

export const companyMigrations = { 'visit samples': seedVisits, 'visits of customers': migrateVisits }
