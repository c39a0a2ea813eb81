import { readFileSync } from 'node:fs'
import { html, raw } from 'hono/html'
import type { WorkReport } from '../../src/api/records/reports'
import { tablesOf, type AnswerTable } from '../../src/features/reports/formContent'
import { shells } from '../settings'

const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8')
const style = raw(read('reportPage.css') + read('../../src/components/editor/richText.css'))

/** What people wrote comes as it is: nothing in it runs, and it is no part of the app to the browser. */
export const pagePolicy = [
  'sandbox allow-popups allow-popups-to-escape-sandbox allow-downloads',
  "default-src 'none'",
  "style-src 'unsafe-inline'",
  "img-src 'self' data: https:",
  "media-src 'self' https:",
  `frame-ancestors 'self' ${shells.join(' ')}`,
].join('; ')

const table = ({ header, rows }: AnswerTable) =>
  html`<table>
    <tr>
      ${header.map(question => html`<th>${question}</th>`)}
    </tr>
    ${rows.map(
      answers =>
        html`<tr>
          ${answers.map(answer => html`<td>${answer}</td>`)}
        </tr>`,
    )}
  </table>`

const content = (report: WorkReport) =>
  html`<h1>${report.title}</h1>
    <p class="about">${report.typeName} · ${report.createTime}<br />${report.nickName} ${report.postName}</p>
    <div class="rich-text">${tablesOf(report.formContent).map(table)} ${raw(report.content)}</div>
    ${
      report.voucher.length
        ? html`<ul class="files">
            ${report.voucher.map(
              ({ name, url }) => html`<li><a href="${url}" target="_blank" rel="noopener">${name}</a></li>`,
            )}
          </ul>`
        : ''
    }`

/** The page for a report that the app does not show itself; without one it says that it is over. */
export const reportPage = (report?: WorkReport) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <title>${report?.title ?? '成果汇报'}</title>
      <style>
        ${style}
      </style>
      ${report ? content(report) : html`<p class="hint">页面已失效，请返回后重新打开。</p>`}
    </html>`
