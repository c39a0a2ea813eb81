import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import './pages'
import { pages } from './app/navigation/pageTable'

it('lists all page paths: old notices and links contain them, so they must never change', () => {
  const known = readFileSync('scripts/routes.txt', 'utf8').trim().split('\n')
  const missing = [...pages.keys()].filter(path => !known.includes(path) && !path.startsWith('/dev/'))
  expect(missing, 'Add them to `scripts/routes.txt`').toEqual([])
  const neverBuilt = ['/work_order_packages/info/views/edit']
  expect(known.filter(path => !pages.has(path))).toEqual(neverBuilt)
})

const sources = import.meta.glob<string>('./{app,components,features}/**/*.{ts,vue}', {
  query: '?raw',
  import: 'default',
  eager: true,
})

it('only opens pages that exist', () => {
  const opened = Object.entries(sources).flatMap(([file, code]) =>
    [...code.matchAll(/(?:open(?:Page|ForAnswer)(?:<[^(]*>)?\(|url:)\s*'(\/[^'?]+)/g)].map(([, path]) => ({
      file,
      path,
    })),
  )
  expect(opened.length).toBeGreaterThan(100)
  expect(opened.filter(({ file, path }) => !pages.has(path) && !file.endsWith('.test.ts'))).toEqual([])
})
