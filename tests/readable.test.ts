import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import { afterAll, expect, it } from 'vitest'
import { pages } from '@/app/navigation/pageTable'
import '@/pages'
import { openTab, startApp, top } from './app'

const app = await startApp()
afterAll(app.close)

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Returns elements with a low contrast, and controls without a name. Runs in the page. */
const findProblems = async () => {
  const { axe } = window as unknown as {
    axe: { run: (area: object, options: object) => Promise<AxeResults> }
  }
  // Letters in drawings are large, so a contrast of 3 is enough for them.
  const large = '.letters'
  const { violations } = await axe.run(
    { exclude: ['.van-toast'] },
    {
      elementRef: true,
      runOnly: [
        'color-contrast',
        'button-name',
        'nested-interactive',
        'aria-toggle-field-name',
        'aria-dialog-name',
      ],
    },
  )
  return violations.flatMap(({ id, nodes }) =>
    nodes.flatMap(({ any: [check], element, html }) => {
      const { fgColor, bgColor, contrastRatio } = (check?.data ?? {}) as Record<string, string | number>
      if (element?.closest(large) && Number(contrastRatio) >= 3) return []
      return `${contrastRatio ? `${fgColor} on ${bgColor}: ${contrastRatio}` : id} ${html.slice(0, 160)}`
    }),
  )
}

it('has enough contrast on every page, and a name for every control', async () => {
  const { people, db } = app.services
  const idOf = (kind: string) =>
    (db.prepare('select id from records where kind = ? order by created desc').get(kind) as { id: string }).id
  const paths = [
    `/subPackages/TUI-Chat/chat?conversationID=C2C${people.byUserName('chenyn').userCode}`,
    `/examine_packages/examine/details?id=${idOf('approval')}`,
    `/work_order_packages/info/index?id=${idOf('work-order-occurrence')}`,
    `/subPackages/report/details?id=${idOf('report')}`,
    `/project_management/detailsProject/projectInfo?id=${idOf('project')}`,
    `/subPackages/Target-plan/details/index?id=${idOf('project')}`,
    `/target_packages/newTarget/details/index?id=${idOf('target')}`,
    `/target_packages/newTarget/add/index?id=${idOf('target')}`,
    `/knowledge_packages/knowledge/details?id=${idOf('article')}`,
    `/subPackages/meeting/meetingDetails?id=${idOf('meeting')}`,
    `/subPackages/meeting/meetingStart?id=${idOf('meeting')}`,
    `/subPackages/socialCircle/detail?id=${idOf('circle-post')}`,
    ...pages.keys(),
  ].filter(path => path !== '/dev/components')
  const problems = new Map<string, string>()
  async function checkPages() {
    const phone = await app.phoneOf('linxm')
    for (let path = paths.shift(); path; path = paths.shift()) {
      await phone.goto(new URL(path, phone.url()).href)
      await phone.locator('section.page').last().waitFor()
      await phone.waitForLoadState('networkidle')
      await phone.evaluate(axe)
      for (const problem of await phone.evaluate(findProblems)) problems.set(problem, path)
    }
  }
  await Promise.all([checkPages(), checkPages(), checkPages(), checkPages()])
  expect([...problems].map(([problem, path]) => `${path}: ${problem}`)).toEqual([])
})

it('tells screen readers about popups, toasts and the records that buttons open', async () => {
  const phone = await app.phoneOf('linxm')
  const tap = (name: string) => top(phone).getByRole('button', { name, exact: true }).click()
  await tap('更多操作')
  await phone.waitForFunction(() => document.activeElement?.matches('[role=dialog]'))
  await tap('取消')
  await openTab(phone, '我')
  await tap('头像')
  await phone.getByRole('alert').filter({ hasText: '修改头像或姓名' }).waitFor()

  await phone.goto(new URL('/custom_packages/list/index', phone.url()).href)
  await top(phone).getByText('绿野酒店').waitFor()
  // Playwright computes the names of buttons in its own way, so the browser is asked.
  const browser = await phone.context().newCDPSession(phone)
  const { nodes } = await browser.send('Accessibility.getFullAXTree')
  const names = nodes.filter(({ role }) => role?.value === 'button').map(({ name }) => String(name?.value))
  expect(names).toContainEqual(expect.stringMatching(/^绿野酒店/))
})
