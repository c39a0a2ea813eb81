import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/Organization-user/index',
    title: '选择用户',
    component: () => import('./pickers/UserPickerPage.vue'),
  },
  {
    path: '/tui_packages/CheckConversation/CheckConversation',
    title: '选择会话',
    component: () => import('./pickers/ConversationPickerPage.vue'),
  },
  {
    path: '/tui_group_packages/group/new-create-group',
    title: '发起群聊',
    component: () => import('./groups/CreateGroupPage.vue'),
  },
]
