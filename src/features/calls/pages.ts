import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/TUI-Chat/call-user-list/index',
    title: '选择成员',
    component: () => import('./CallMembersPage.vue'),
  },
]
