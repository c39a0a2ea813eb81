import { Hono } from 'hono'
import { z } from 'zod'
import { body, change, ok, query } from '../http/responses'
import { id } from '../http/fields'
import type { RouteEnv, Services } from '../services'
import {
  changedTargetForm,
  checkForm,
  newTargetForm,
  progressForm,
  progressQuery,
  targetsQuery,
} from '../targets/requests'
import { seedTargets } from '../targets/seed'
import { targetsOf } from '../targets/targets'

export function routes(services: Services) {
  const targets = targetsOf(services)
  return new Hono<RouteEnv>()
    .get('/targetplanv2/targetplan/list', c => ok(c, targets.list(c.get('user'), query(c, targetsQuery))))
    .get('/targetplanv2/targetplan/detail/:id', c => ok(c, targets.get(c.get('user'), c.req.param('id'))))
    .get('/targetplanv2/targetplan/:id', c => ok(c, targets.get(c.get('user'), c.req.param('id'))))
    .post('/targetplanv2/targetplan', async c => {
      const form = await body(c, newTargetForm)
      const user = c.get('user')
      return change(c, () => targets.add(user, form), {
        onResubmit(id) {
          targets.undoSubmission(user, [id])
          return targets.add(user, form)
        },
      })
    })
    .put('/targetplanv2/targetplan', async c => {
      const form = await body(c, changedTargetForm)
      const user = c.get('user')
      return change(c, () => targets.change(user, form), {
        onResubmit(newParts) {
          targets.undoSubmission(user, newParts)
          return targets.change(user, form, newParts)
        },
      })
    })
    .put('/targetplanv2/targetplan/cancel', async c => {
      const { targetPlanId } = await body(c, z.object({ targetPlanId: id }))
      return change(c, () => targets.cancel(c.get('user'), targetPlanId))
    })
    .get('/targetplanv2/executeRecord/list', c =>
      ok(c, targets.listProgress(c.get('user'), query(c, progressQuery))),
    )
    .post('/targetplanv2/executeRecord', async c => {
      const form = await body(c, progressForm)
      return change(c, () => targets.report(c.get('user'), form), {
        onResubmit: id => targets.resubmitProgress(c.get('user'), form, id),
      })
    })
    .put('/targetplanv2/executeRecord/check', async c => {
      const { targetPlanExecuteRecordId, status } = await body(c, checkForm)
      return change(c, () => targets.check(c.get('user'), targetPlanExecuteRecordId, status))
    })
}

export const companyMigrations = { 'target samples': seedTargets }
