import { html } from 'hono/html'
import type { WorkReport } from '../../src/api/records/reports'
import { tablesOf } from '../../src/features/reports/formContent'
import { table, editorHtml, type WrittenPage } from '../plainPage'

/** For a report that the app does not show itself. */
export const reportPage = (report: Omit<WorkReport, 'commentInfo'>): WrittenPage => ({
  title: report.title,
  subtitle: `${report.typeName} · ${report.createTime}\n${report.nickName} ${report.postName}`,
  text: html`${tablesOf(report.formContent).map(({ header, rows }) => table(rows, header))}
  ${editorHtml(report.content)}`,
  files: report.voucher,
})
