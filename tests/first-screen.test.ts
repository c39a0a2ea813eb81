import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { expect, it, onTestFinished } from 'vitest'
import type { PageRecord } from '@/app/navigation/pageTable'
import { startApp, top } from './app'

const built = (path: string) => readFileSync(new URL(`../dist${path}`, import.meta.url), 'utf8')
const lists = import.meta.glob<PageRecord[]>('../src/{features,components}/*/pages.ts', {
  eager: true,
  import: 'pages',
})

it('loads less than 76 KB for the sign-in page, independent of the number of pages', () => {
  const files = [...built('/index.html').matchAll(/"(\/assets\/[^"]+\.(?:js|css))"/g)].map(([, path]) =>
    built(path),
  )
  expect(files.length).toBeGreaterThan(1)
  const size = files.reduce((sum, file) => sum + gzipSync(file).length, 0)
  expect(size / 1024).toBeLessThan(76)

  // Only the pages named below may be listed in these files. A list of all pages would grow with each new one.
  const pages = Object.values(lists).flatMap(pages => pages.map(({ component }) => String(component)))
  const names = pages.flatMap(page => /(\w+Page)\.vue/.exec(page)?.[1] ?? [])
  expect(names.length).toBeGreaterThan(50)
  const listed = names.filter(name => files.some(file => file.includes(`/${name}-`)))
  expect(new Set(listed)).toEqual(new Set(['RegisterPage', 'CompanyRequestPage', 'ServerPage', 'TabPage']))
})

it('loads less than 16 scripts for lists that open from a notice, since each costs time on a slow connection', async () => {
  const app = await startApp()
  onTestFinished(app.close)
  const phone = await app.phoneOf('linxm')
  for (const path of ['/custom_packages/list/index', '/work_order_packages/list/newIndex']) {
    await phone.goto(app.url + path)
    await top(phone).locator('article').first().waitFor()
    const files = await phone.evaluate(() =>
      performance.getEntriesByType('resource').filter(({ name }) => /assets.*\.js$/.test(name)),
    )
    expect(files.length, path).toBeLessThan(16)
  }
})
