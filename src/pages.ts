import { pages, type PageRecord } from './app/pageTable'

/** Lists all pages of the app: each domain has its own list. */
const lists = import.meta.glob<PageRecord[]>(['./features/*/pages.ts', './components/*/pages.ts'], {
  eager: true,
  import: 'pages',
})
for (const page of Object.values(lists).flat()) pages.set(page.path, page)

if (import.meta.env.DEV) {
  const path = '/dev/components'
  pages.set(path, { path, title: '组件', component: () => import('./dev/ComponentsPage.vue') })
}
