import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/knowledge/index',
    title: '智库',
    component: () => import('./home/KnowledgePage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/knowledge_packages/knowledge/details',
    title: '文章详情',
    component: () => import('./details/ArticlePage.vue'),
    // Who got the address through WeChat may have no account.
    signedOut: true,
  },
  {
    path: '/subPackages/spaceKnowledge/details',
    title: '文章详情',
    component: () => import('./details/ArticlePage.vue'),
    signedOut: true,
  },
]
