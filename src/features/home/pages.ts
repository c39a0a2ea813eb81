import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  { path: '/pages/tabbar/tabbar', title: '', component: () => import('./TabPage.vue'), isQuit: true },
]
