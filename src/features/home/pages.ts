import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  { path: '/pages/tabbar/tabbar', title: '', component: () => import('./TabPage.vue'), isQuit: true },
  {
    path: '/subPackages/qrCodePage/qrCodePage',
    title: '我的分享码',
    component: () => import('./QrCodePage.vue'),
  },
  {
    path: '/subPackages/create-conversation/create',
    component: () => import('./search/CreateConversationPage.vue'),
  },
  { path: '/tui_packages/SearchList/userList', component: () => import('./search/FoundUsersPage.vue') },
  { path: '/tui_packages/SearchList/groupList', component: () => import('./search/FoundGroupsPage.vue') },
  {
    path: '/friend_packages/friend-list/friend-share/index',
    title: '我的分享客户',
    component: () => import('./SharedCustomersPage.vue'),
  },
]
