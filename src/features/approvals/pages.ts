import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/examine_packages/examine/index',
    title: '工作流',
    component: () => import('./list/ApprovalsPage.vue'),
  },
  {
    path: '/examine_packages/examine/details',
    title: '工作流详情',
    component: () => import('./details/DetailsPage.vue'),
  },
]
