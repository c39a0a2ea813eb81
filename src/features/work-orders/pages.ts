import type { PageRecord } from '@/app/navigation/pageTable'

const list = () => import('./list/WorkOrdersPage.vue')

export const pages: PageRecord[] = [
  { path: '/work_order_packages/list/newIndex', component: list },
  { path: '/work_order_packages/list/index', component: list },
  {
    path: '/work_order_packages/add/index',
    title: '新增工单',
    component: () => import('./form/AddPage.vue'),
  },
  { path: '/work_order_packages/info/index', component: () => import('./info/InfoPage.vue') },
]
