import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/custom_packages/list/index',
    title: '客户列表',
    component: () => import('./customers/CustomersPage.vue'),
  },
  {
    path: '/custom_packages/details/index',
    title: '客户信息',
    component: () => import('./customers/CustomerPage.vue'),
  },
  {
    path: '/custom_packages/add/index',
    title: '新增客户',
    component: () => import('./customers/CustomerForm.vue'),
  },
]
