import type { Id, Page } from './records/common'
import type {
  Answer,
  QuestionForm,
  QuestionFormResult,
  ReportDefaults,
  ReportQuery,
  ReportSummary,
  WorkReport,
  WorkReportForm,
} from './records/reports'
import { get, path, post, put } from './request'

export const getReportList = (query: ReportQuery & { pageNum: number; pageSize: number }) =>
  post<Page<ReportSummary>>('/report-logic/report/v1/list', query)
export const getReportDefaultDataApi = (report: object = {}) =>
  post<ReportDefaults | null>('/report-logic/report/v1/defaultData', report)
/** Returns the report's id. */
export const addReport = (report: WorkReportForm) => post<string>('/report-logic/report/v1/add', report)
export const editReport = (report: WorkReportForm) => put<string>('/report-logic/report/v1/edit', report)
export const getReportDetailsApi = (reportId: Id) =>
  get<WorkReport>(path('/report-logic/report/v1/getInfo', reportId))
/** Returns a one-time address of a web page with the report. */
export const getReportPage = (reportId: Id) =>
  get<string>(path('/report-logic/report/v1/getWebPage', reportId))
export const addReportBrowseNumberApi = (reportId: Id) =>
  put(path('/report-logic/report/v1/addBrowseNumber', reportId))

/** Question forms for people with the user's job title. */
export const getQuestionFormByPost = (query: object = {}) =>
  get<Pick<QuestionForm, 'questionFormId' | 'title'>[]>('/question/form/getQuestionFormByPost', query)
export const getTopicList = (formId: Id) => get<QuestionForm>(path('/question/form/getQuestionForm', formId))
export const getFormHeader = getTopicList
export const submitReportForm = (answers: QuestionFormResult) => post('/question/form/result/submit', answers)
export const getFormBody = (query: { createId: Id; questionFormId: Id; pageSize: number; pageNum: number }) =>
  get<{ pageList: Page<{ questionFormResultDetailList: Answer[] }> }>(
    '/question/reslut/getQuestionFormPageResult',
    query,
  )

/** Returns JSON text, with the recognised words in `data.text`. */
export const changeVoiceToText = (voice: { fileUrl: string }) =>
  post<string>('/cozeAgents/voiceToText', voice)
