import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/university/classroom/details',
    title: '文章详情',
    component: () => import('@/features/knowledge/details/ArticlePage.vue'),
    signedOut: true,
  },
  {
    path: '/subPackages/university/classroom/publish',
    title: '发布文章',
    component: () => import('@/features/knowledge/publish/PublishPage.vue'),
  },
]
