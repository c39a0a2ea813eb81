import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/Organization-user/index',
    title: '选择用户',
    component: () => import('./pickers/UserPickerPage.vue'),
  },
]
