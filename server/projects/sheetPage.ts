import { html } from 'hono/html'
import type { ProjectPlan } from '../../src/api/records/projects'
import { table, type WrittenPage } from '../plainPage'
import { sheetsOf } from './project'

/** Shows a plan that is a spreadsheet. */
export const sheetPage = (project: ProjectPlan): WrittenPage => ({
  title: project.title,
  subtitle: `${project.createByName} · ${project.createTime}`,
  text: html`${sheetsOf(project).map(
    ({ name, rows: [header = [], ...rows] }) =>
      html`<h2>${name}</h2>
        ${table(rows, header)}`,
  )}`,
})
