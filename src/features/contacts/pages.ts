import type { PageRecord } from '@/app/pageTable'

const friendPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/friend_packages/friend-list/${path}`,
  title,
  component,
})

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
  friendPage('user-basic/index', '基本信息', () => import('./card/UserCardPage.vue')),
  friendPage('report/index', '举报', () => import('./card/ReportPage.vue')),
]
