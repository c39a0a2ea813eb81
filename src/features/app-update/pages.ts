import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/app-update/index',
    title: '版本更新',
    component: () => import('./UpdatePage.vue'),
  },
]
