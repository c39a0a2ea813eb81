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
/** What a new report starts with. */
export const getReportDefaultDataApi = (report: object = {}) =>
  post<ReportDefaults | null>('/report-logic/report/v1/defaultData', report)
/** The answer is the report's id. */
export const addReport = (report: WorkReportForm) => post<string>('/report-logic/report/v1/add', report)
export const editReport = (report: WorkReportForm) => put<string>('/report-logic/report/v1/edit', report)
export const getReportDetailsApi = (reportId: Id) =>
  get<WorkReport>(path('/report-logic/report/v1/getInfo', reportId))
/** The address of the page for a report that the app does not show itself. It opens once. */
export const getReportPage = (reportId: Id) =>
  get<string>(path('/report-logic/report/v1/getWebPage', reportId))
export const addReportBrowseNumberApi = (reportId: Id) =>
  put(path('/report-logic/report/v1/addBrowseNumber', reportId))

/** The question forms of the user's post. */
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

/** The answer is JSON text: the recognised words are its `data.text`. */
export const changeVoiceToText = (voice: { fileUrl: string }) =>
  post<string>('/cozeAgents/voiceToText', voice)
