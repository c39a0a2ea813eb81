import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/TUI-Chat/call-user-list/index',
    title: '选择成员',
    window: { navigationBarBackgroundColor: 'var(--dark)', navigationBarTextStyle: 'white' },
    component: () => import('./CallMembersPage.vue'),
  },
]
