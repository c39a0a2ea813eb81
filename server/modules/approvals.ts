import { Hono } from 'hono'
import { body, change, ok, query, refuseResubmit } from '../http/responses'
import { approvalsOf } from '../approvals/approvals'
import {
  completionForm,
  decisionForm,
  approvalForm,
  approvalsQuery,
  templatesQuery,
} from '../approvals/requests'
import { seedApprovals, seedTemplates } from '../approvals/seed'
import { visitsOf } from '../crm/visits'
import type { RouteEnv, Services } from '../services'

export function routes(services: Services) {
  const approvals = approvalsOf(services)
  const { templates } = approvals

  return (
    new Hono<RouteEnv>()
      .post('/workflow/template/v1/workflowTemplateCombo', async c => {
        const { workflowTemplateName: name, workflowType } = await body(c, templatesQuery)
        return ok(c, templates.list(c.get('user').companyId, { name, workflowType }))
      })
      .get('/workflow/template/v1/getInfoTitleById/:id', c => {
        const template = templates.get(c.req.param('id'), c.get('user').companyId)
        return ok(c, { workflowTemplateFields: templates.fieldsOf(template) })
      })
      .get('/workflow/template/v1/getInfoByTemplateIdOnAction/:id', c => {
        const template = templates.get(c.req.param('id'), c.get('user').companyId)
        return ok(c, { workflowNodeTemplates: templates.flow(template, c.get('user')) })
      })
      .get('/workflow/template/v1/workflowAgencyjobByTemplateId/:id', c =>
        ok(c, templates.todo(c.req.param('id'), c.get('user').companyId)),
      )
      .post('/workflow/v1/addWorkflow', async c => {
        const approval = await body(c, approvalForm)
        const { visitingRecordId } = approval
        const user = c.get('user')
        const create = () => approvals.create(user, approval)
        return change(
          c,
          () =>
            visitingRecordId
              ? visitsOf(services).findOrCreateApproval(user.userId, visitingRecordId, create)
              : create(),
          // Each person who joins a visit has one approval for it, so a retry returns the same one.
          { onResubmit: saved => (visitingRecordId ? saved : approvals.resubmit(user, saved, create)) },
        )
      })
      .get('/workflow/v1/list', c => ok(c, approvals.list(c.get('user').userId, query(c, approvalsQuery))))
      .get('/workflow/v1/getWorkflowCount', c => ok(c, approvals.counts(c.get('user').userId)))
      .get('/workflow/v1/getWorkflowByWorkflowId', c =>
        ok(c, approvals.get(c.get('user'), c.req.query('workflowId') ?? '')),
      )
      .put('/workflow/v1/updWorkflowStaus', async c => {
        const form = await body(c, decisionForm)
        refuseResubmit(c)
        return change(c, () => approvals.decide(c.get('user'), form))
      })
      .put('/workflow/v1/updWorkflowCompletionProgress', async c => {
        const { workflowDetailId, specialApproval } = await body(c, completionForm)
        return change(c, () => approvals.complete(c.get('user'), workflowDetailId, specialApproval))
      })
      // The app sends GET, although this changes data.
      .get('/workflow/v1/withdrawWorkflow/:id', c =>
        change(c, () => approvals.withdraw(c.get('user'), c.req.param('id'))),
      )
      .delete('/workflow/v1/delWorkflow/:id', c =>
        change(c, () => approvals.remove(c.get('user'), c.req.param('id'))),
      )
  )
}

export const migrations = {
  'reminders of approvals': (services: Services) => approvalsOf(services).scheduleMissingReminders(),
}
export const companyMigrations = {
  'approval templates': seedTemplates,
  'approval samples': seedApprovals,
}
