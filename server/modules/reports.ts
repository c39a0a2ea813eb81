import { Hono } from 'hono'
import { body, change, ok, okStream, streamPage, query, Refused, streamWithField } from '../http/responses'
import { commentsOf } from '../comments'
import { atomicRead } from '../storage/database'
import { writtenPage } from '../plainPage'
import { questionFormsOf } from '../reports/questionForms'
import { reportPage } from '../reports/reportPage'
import { reportsOf } from '../reports/reports'
import { changedReportForm, answersForm, reportForm, resultsQuery, reportsQuery } from '../reports/requests'
import { seedForms, seedReports } from '../reports/seed'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'

export function routes(services: Services) {
  const reports = reportsOf(services)
  const questions = questionFormsOf(services)
  const comments = commentsOf(services)

  return new Hono<RouteEnv>()
    .post('/report-logic/report/v1/list', async c =>
      okStream(c, streamPage(reports.list(c.get('user'), await body(c, reportsQuery)))),
    )
    .post('/report-logic/report/v1/defaultData', c => ok(c, reports.defaults(c.get('user'))))
    .post('/report-logic/report/v1/add', async c => {
      const form = await body(c, reportForm)
      return change(c, () => reports.save(c.get('user'), form), {
        onResubmit: id => reports.resubmit(c.get('user'), form, id),
      })
    })
    .put('/report-logic/report/v1/edit', async c => {
      const { id, ...form } = await body(c, changedReportForm)
      return change(c, () => reports.save(c.get('user'), form, id), {
        onResubmit: saved => reports.resubmit(c.get('user'), form, saved),
      })
    })
    .get('/report-logic/report/v1/getInfo/:id', c => {
      const id = c.req.param('id')
      const report = atomicRead(services.db, () => reports.open(c.get('user'), id))
      return okStream(c, streamWithField(report, 'commentInfo', comments.streamThreads(id)))
    })
    .get('/report-logic/report/v1/getWebPage/:id', c =>
      change(
        c,
        () => {
          const { id } = reports.open(c.get('user'), c.req.param('id'))
          const code = services.oneTimeCodes.issue('report', { id, reader: c.get('user').userId })
          return `${serverAddress(services.settings, c.req)}/webView/workReport?code=${code}`
        },
        { isMinor: true },
      ),
    )
    .get('/question/form/getQuestionFormByPost', c => ok(c, questions.formsFor(c.get('user'))))
    .get('/question/form/getQuestionForm/:id', c => ok(c, questions.get(c.get('user'), c.req.param('id'))))
    .post('/question/form/result/submit', async c => {
      const { questionFormId, questionFormResultDetailList } = await body(c, answersForm)
      const submit = (savedId?: string) =>
        questions.submit(c.get('user'), questionFormId, questionFormResultDetailList, savedId)
      return change(c, () => submit(), { onResubmit: submit })
    })
    .get('/question/reslut/getQuestionFormPageResult', c => {
      const user = c.get('user')
      const { questionFormId, createId = user.userId, ...page } = query(c, resultsQuery)
      if (createId !== user.userId) throw new Refused('只能查看自己填写的数据')
      return ok(c, { pageList: questions.resultsOf(user, questionFormId, page) })
    })
}

/** Web pages of reports, to which some chat cards link. They have no access to the app. */
export function pages(services: Services) {
  const reports = reportsOf(services)
  return new Hono().get('/webView/workReport', c => {
    const code = services.oneTimeCodes.redeem('report', c.req.query('code') ?? '')
    const reader = code && services.people.user(code.reader)
    return writtenPage(c, reader && reportPage(reports.open(reader, code.id)))
  })
}

export const companyMigrations = {
  'question forms': seedForms,
  'report samples': seedReports,
}
