import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/place/index',
    title: '选择位置',
    component: () => import('./PlacePage.vue'),
  },
]
