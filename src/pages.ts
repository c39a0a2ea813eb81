import { addPages, type PageRecord } from './app/navigation/pageTable'

/** Lists all pages of the app: each domain has its own list. */
const lists = import.meta.glob<PageRecord[]>(['./features/*/pages.ts', './components/*/pages.ts'], {
  eager: true,
  import: 'pages',
})
addPages(Object.values(lists).flat())

if (import.meta.env.DEV) {
  const path = '/dev/components'
  addPages([{ path, title: '组件', component: () => import('./dev/ComponentsPage.vue') }])
}
