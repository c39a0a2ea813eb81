import { Hono } from 'hono'
import { z } from 'zod'
import { body, change, ok, query } from '../answers'
import { id } from '../fields'
import type { CompanyEnv, Services } from '../services'
import { changedTarget, check, newTarget, progress, progressQuery, targetsQuery } from '../targets/requests'
import { seedTargets } from '../targets/seed'
import { targetsOf } from '../targets/targets'

/** Targets, the targets that they are broken down into, and the progress on them. */
export function routes(services: Services) {
  const targets = targetsOf(services)
  return new Hono<CompanyEnv>()
    .get('/targetplanv2/targetplan/list', c => ok(c, targets.list(c.get('user'), query(c, targetsQuery))))
    .get('/targetplanv2/targetplan/detail/:id', c => ok(c, targets.get(c.get('user'), c.req.param('id'))))
    .get('/targetplanv2/targetplan/:id', c => ok(c, targets.get(c.get('user'), c.req.param('id'))))
    .post('/targetplanv2/targetplan', async c => {
      const form = await body(c, newTarget)
      const user = c.get('user')
      return change(c, () => targets.add(user, form), {
        onResubmit(id) {
          targets.takeBack(user, [id])
          return targets.add(user, form)
        },
      })
    })
    .put('/targetplanv2/targetplan', async c => {
      const form = await body(c, changedTarget)
      const user = c.get('user')
      return change(c, () => targets.change(user, form), {
        onResubmit(newParts) {
          targets.takeBack(user, newParts)
          return targets.change(user, form, newParts)
        },
      })
    })
    .put('/targetplanv2/targetplan/cancel', async c => {
      const { targetPlanId } = await body(c, z.object({ targetPlanId: id }))
      return change(c, () => targets.cancel(c.get('user'), targetPlanId))
    })
    .get('/targetplanv2/executeRecord/list', c =>
      ok(c, targets.progressOf(c.get('user'), query(c, progressQuery))),
    )
    .post('/targetplanv2/executeRecord', async c => {
      const form = await body(c, progress)
      return change(c, () => targets.report(c.get('user'), form), {
        onResubmit: id => targets.reportAgain(c.get('user'), form, id),
      })
    })
    .put('/targetplanv2/executeRecord/check', async c => {
      const { targetPlanExecuteRecordId, status } = await body(c, check)
      return change(c, () => targets.check(c.get('user'), targetPlanExecuteRecordId, status))
    })
}

export const companyMigrations = { 'target samples': seedTargets }
