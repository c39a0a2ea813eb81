import { html } from 'hono/html'
import type { WorkReport } from '../../src/api/records/reports'
import { toAnswerTables } from '../../src/features/reports/answerTables'
import { table, editorHtml, type WrittenPage } from '../plainPage'

/** Shows a report that was written in another client (`ctype` is not 1) on a page of its own. */
export const reportPage = (report: Omit<WorkReport, 'commentInfo'>): WrittenPage => ({
  title: report.title,
  subtitle: `${report.typeName} · ${report.createTime}\n${report.nickName} ${report.postName}`,
  text: html`${toAnswerTables(report.formContent).map(({ header, rows }) => table(rows, header))}
  ${editorHtml(report.content)}`,
  files: report.voucher,
})
