import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/report/index',
    title: '成果汇报',
    component: () => import('./list/ReportsPage.vue'),
  },
  {
    path: '/subPackages/report/write',
    title: '写汇报',
    component: () => import('./write/WritePage.vue'),
  },
  {
    path: '/subPackages/report/details',
    title: '汇报详情',
    component: () => import('./ReportPage.vue'),
  },
  // For cards in the chat. It asks readers for a comment.
  {
    path: '/common_packages/Report/index',
    title: '成果汇报',
    component: () => import('./ReportPage.vue'),
  },
]
