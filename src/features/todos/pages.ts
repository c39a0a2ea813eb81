import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/Work-order/index',
    title: '工单/闪记',
    window: { enablePullDownRefresh: true },
    component: () => import('./list/TodosPage.vue'),
  },
  {
    path: '/subPackages/Work-order/search-list',
    title: '工单搜索',
    component: () => import('./list/SearchPage.vue'),
  },
  {
    path: '/subPackages/Work-order/details',
    title: '工单详情',
    component: () => import('./details/DetailsPage.vue'),
  },
  {
    path: '/subPackages/upcoming/create-upcoming',
    title: '创建工单事项',
    component: () => import('./CreatePage.vue'),
  },
  {
    path: '/subPackages/upcoming/detail',
    title: '工单事项',
    component: () => import('./TodoPage.vue'),
  },
]
