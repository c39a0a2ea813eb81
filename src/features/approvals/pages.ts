import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/examine_packages/examine/index',
    title: '工作流',
    component: () => import('./list/ApprovalsPage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/examine_packages/examine/details',
    title: '工作流详情',
    component: () => import('./details/DetailsPage.vue'),
  },
  {
    path: '/examine_packages/examine/create/select-template',
    title: '创建工作流',
    component: () => import('./forms/SelectTemplatePage.vue'),
  },
  {
    path: '/examine_packages/examine/create/index',
    title: '创建工作流',
    component: () => import('./forms/CreatePage.vue'),
  },
  {
    path: '/examine_packages/examine/create/select-examine',
    title: '选择工作流',
    component: () => import('./forms/SelectExaminePage.vue'),
  },
]
