import { Hono } from 'hono'
import { body, change, streamList, ok, okStream, streamPage, Refused } from '../http/responses'
import { dictionaries } from '../dictionaries/dictionaries'
import { writtenPage } from '../plainPage'
import { projectsOf } from '../projects/projects'
import {
  changedProjectForm,
  projectForm,
  reportForm,
  projectsQuery,
  statusForm,
  stepsQuery,
} from '../projects/requests'
import { seedProjects } from '../projects/seed'
import { sheetPage } from '../projects/sheetPage'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'

export function routes(services: Services) {
  const projects = projectsOf(services)

  return new Hono<RouteEnv>()
    .get('/target-plan/v1/projectTypeList', c =>
      ok(
        c,
        dictionaries
          .get('plan_type')!
          .map(({ dictValue, dictLabel }) => ({ id: dictValue, name: dictLabel })),
      ),
    )
    .post('/target-plan/v1/pageList', async c =>
      okStream(c, streamPage(projects.list(c.get('user'), await body(c, projectsQuery)))),
    )
    .post('/target-plan/v1/totalGroupByStatus', async c =>
      ok(c, projects.counts(c.get('user'), await body(c, projectsQuery))),
    )
    .post('/target-plan/v1/processPageList', async c =>
      ok(c, projects.stepsToDo(c.get('user'), await body(c, stepsQuery))),
    )
    .post('/target-plan/v1/processTipCount', c => ok(c, projects.countSteps(c.get('user'))))
    .get('/target-plan/v1/getTargetPlanInfo/:id', c => ok(c, projects.get(c.get('user'), c.req.param('id'))))
    .get('/target-plan/v1/detailHisByDetailId/:id', c =>
      okStream(c, streamList(projects.history(c.get('user'), c.req.param('id')))),
    )
    .get('/target-plan/v1/getSheetPage/:id', c =>
      change(
        c,
        () => {
          const { targetPlanId: id, ctype } = projects.get(c.get('user'), c.req.param('id'))
          if (!ctype) throw new Refused('该项目没有计划表格')
          const code = services.oneTimeCodes.issue('project', { id, reader: c.get('user').userId })
          return `${serverAddress(services.settings, c.req)}/webView/targetPlanLuckySheet?code=${code}`
        },
        { isMinor: true },
      ),
    )
    .post('/target-plan/v1/addTargetPlan', async c => {
      const form = await body(c, projectForm)
      return change(c, () => projects.save(c.get('user'), form), {
        onResubmit: id => projects.resubmit(c.get('user'), form, id),
      })
    })
    .put('/target-plan/v1/updTargetPlan', async c => {
      const { targetPlanId, ...form } = await body(c, changedProjectForm)
      return change(c, () => projects.save(c.get('user'), form, targetPlanId), {
        onResubmit: id => projects.resubmit(c.get('user'), form, id),
      })
    })
    .put('/target-plan/v1/updPlanStatus', async c => {
      const decision = await body(c, statusForm)
      return change(c, () => projects.decide(c.get('user'), decision))
    })
    .put('/target-plan/v1/delPlanById/:id', c =>
      change(c, () => projects.remove(c.get('user'), c.req.param('id'))),
    )
    .put('/target-plan/v1/updDetailStatus', async c => {
      const form = await body(c, reportForm)
      return change(c, () => projects.report(c.get('user'), form), {
        onResubmit: id => projects.resubmitReport(c.get('user'), form, id),
      })
    })
}

/** Shows a project's spreadsheet on a separate page, which has no access to the app. */
export function pages(services: Services) {
  const projects = projectsOf(services)
  return new Hono().get('/webView/targetPlanLuckySheet', c => {
    const code = services.oneTimeCodes.redeem('project', c.req.query('code') ?? '')
    const reader = code && services.people.user(code.reader)
    return writtenPage(c, reader && sheetPage(projects.get(reader, code.id)))
  })
}

export const migrations = {
  'projects by status': (services: Services) => projectsOf(services).records.reindexPeople(),
}
export const companyMigrations = { 'project samples': seedProjects }
