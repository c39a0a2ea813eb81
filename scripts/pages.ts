/** Lists all routes of the app with their pages, and marks those that are not built yet. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PageRecord } from '../src/app/navigation/pageTable'

const root = join(import.meta.dirname, '..')
const pageFiles = new Map<string, string>()
for (const folder of ['src/features', 'src/components'])
  for (const domain of readdirSync(join(root, folder))) {
    const list = join(root, folder, domain, 'pages.ts')
    if (!existsSync(list)) continue
    const { pages }: { pages: PageRecord[] } = await import(list)
    for (const { path, component } of pages) {
      const [, file = 'pages.ts'] = /import\(["'](.+?)["']\)/.exec(String(component)) ?? []
      pageFiles.set(path, file.startsWith('@/') ? file.replace('@', 'src') : join(folder, domain, file))
    }
  }

const routes = readFileSync(join(root, 'scripts/routes.txt'), 'utf8').trim().split('\n')
const width = Math.max(...routes.map(route => route.length))
for (const route of routes) console.log(route.padEnd(width), pageFiles.get(route) ?? 'not built yet')

const unlisted = [...pageFiles.keys()].filter(path => !routes.includes(path))
if (unlisted.length) console.log(`\nNot among the app's routes: ${unlisted.join(', ')}`)
console.log(`\n${routes.filter(route => pageFiles.has(route)).length} of ${routes.length} built`)
