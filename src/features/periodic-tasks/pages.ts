import type { PageRecord } from '@/app/navigation/pageTable'

const folder = '/subPackages/periodic-transactions'

export const pages: PageRecord[] = [
  { path: `${folder}/index`, title: '周期事务', component: () => import('./TasksPage.vue') },
  {
    path: `${folder}/user-list/index`,
    title: '被提醒人列表',
    component: () => import('./MembersPage.vue'),
  },
]
