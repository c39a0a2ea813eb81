import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/target/index',
    title: '目标计划2.0',
    component: () => import('./list/TargetsPage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/target_packages/newTarget/add/index',
    title: '新增目标计划',
    component: () => import('./form/TargetFormPage.vue'),
  },
  {
    path: '/target_packages/newTarget/details/index',
    title: '目标详情',
    component: () => import('./tree/TargetTreePage.vue'),
  },
  {
    path: '/target_packages/newTarget/scheduleList/index',
    title: '进度列表',
    component: () => import('./progress/ProgressPage.vue'),
    window: { enablePullDownRefresh: true },
  },
]
