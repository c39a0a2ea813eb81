import { addPages, type PageRecord } from './app/navigation/pageTable'

/** The pages of the whole app. Each feature has its own list. */
const lists = import.meta.glob<PageRecord[]>(['./features/*/pages.ts', './components/*/pages.ts'], {
  eager: true,
  import: 'pages',
})
addPages(Object.values(lists).flat())

if (import.meta.env.DEV) {
  const path = '/dev/components'
  addPages([{ path, title: '组件', component: () => import('./dev/ComponentsPage.vue') }])
}
