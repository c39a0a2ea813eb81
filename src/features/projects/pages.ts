import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/project_management/list/index',
    title: '项目管理',
    component: () => import('./list/ProjectsPage.vue'),
  },
  {
    path: '/project_management/addProject/index',
    title: '项目管理',
    component: () => import('./form/ProjectFormPage.vue'),
  },
  {
    path: '/project_management/addProject/waitFormMeProgress',
    title: '更改处理进度与状态',
    component: () => import('./progress/ProgressPage.vue'),
  },
  {
    path: '/project_management/detailsProject/projectInfo',
    title: '管理详情',
    component: () => import('./details/ProjectPage.vue'),
  },
  {
    path: '/subPackages/Target-plan/details/index',
    title: '目标详情',
    component: () => import('./plan/TargetPlanPage.vue'),
  },
]
