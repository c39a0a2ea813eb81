import { Hono } from 'hono'
import { z } from 'zod'
import { body, change } from '../answers'
import type { CompanyEnv, Services } from '../services'
import { seedVisits } from '../visits/seed'
import { Visits } from '../visits/visits'

const id = z.coerce.string().min(1).max(64)
const reason = z
  .string()
  .trim()
  .max(500)
  .nullish()
  .transform(value => value ?? '')
const answer = z.object({
  visitingRecordId: id,
  peerPeopleId: id,
  /** 1 comes along, 2 does not. */
  confirmStatus: z.literal([1, 2]),
  confirmResult: reason,
  workflowId: reason,
})

/** Visits to customers, and the colleagues who are invited to come along. */
export function routes(services: Services) {
  const visits = new Visits(services)
  return new Hono<CompanyEnv>().post('/visitingRecord/peersConfirm', async c => {
    const answered = await body(c, answer)
    return change(c, () => visits.answer(c.get('user').userId, answered))
  })
}

export const companySteps = { 'visit samples': seedVisits }
