import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/university/classroom/index',
    title: 'Morva大学',
    component: () => import('./classroom/ClassroomPage.vue'),
    window: { enablePullDownRefresh: true },
  },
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
  {
    path: '/subPackages/university/expert/index',
    title: 'Morva专家',
    component: () => import('./experts/ExpertsPage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/subPackages/university/expert/homePage',
    title: '专家主页',
    component: () => import('./experts/ExpertPage.vue'),
  },
]
