import { Hono } from 'hono'
import { z } from 'zod'
import { body, change } from '../answers'
import { id, idOrNone, text } from '../fields'
import type { CompanyEnv, Services } from '../services'
import { seedVisits } from '../visits/seed'
import { visitsOf } from '../visits/visits'

const answer = z.object({
  visitingRecordId: id,
  peerPeopleId: id,
  /** 1 comes along, 2 does not. */
  confirmStatus: z.literal([1, 2]),
  confirmResult: text(500),
  workflowId: idOrNone,
})

/** Visits to customers, and the colleagues who are invited to come along. */
export function routes(services: Services) {
  const visits = visitsOf(services)
  return new Hono<CompanyEnv>().post('/visitingRecord/peersConfirm', async c => {
    const answered = await body(c, answer)
    return change(c, () => visits.answer(c.get('user').userId, answered))
  })
}

export const companySteps = { 'visit samples': seedVisits }
