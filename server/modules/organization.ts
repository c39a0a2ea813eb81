import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { ok } from '../answers'
import { foundUser } from '../people'
import type { CompanyEnv, Services } from '../services'

/** Who works in the caller's company. */
export function routes({ people }: Services) {
  return (
    new Hono<CompanyEnv>()
      // Half a megabyte for a company of thousands, a tenth of it on the line.
      .get('/todos/v1/organizing', compress(), c => ok(c, people.tree(c.get('user').companyId)))
      .get('/todos/v1/getJobPersonnelList', c => {
        const { userId } = c.get('user')
        return ok(c, {
          superiorPersonnel: people.superiorsOf(userId).map(foundUser),
          subordinateStaff: people.subordinatesOf(userId).map(foundUser),
          defaultPersonnel: [],
        })
      })
  )
}
