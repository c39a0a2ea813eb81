import type { PageRecord } from '@/app/pageTable'

const groupPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/subPackages/TUI-Chat/${path}`,
  title,
  component,
})

export const pages: PageRecord[] = [
  groupPage('chat-info', '聊天信息', () => import('./ChatInfoPage.vue')),
  groupPage('edit-group-name', '修改群聊名称', () => import('./GroupNamePage.vue')),
  groupPage('edit-group-card', '我在群里的昵称', () => import('./NameCardPage.vue')),
  groupPage('group-introduction', '群介绍', () => import('./GroupTextPage.vue')),
  groupPage('group-make-over', '选择新群主', () => import('./NewOwnerPage.vue')),
  groupPage('group-del-user', '聊天成员', () => import('./RemoveMembersPage.vue')),
  {
    path: '/tui_group_packages/group/all-user-list',
    title: '群聊成员',
    component: () => import('./AllMembersPage.vue'),
  },
  {
    path: '/tui_group_packages/group/notice-list',
    title: '历史公告',
    component: () => import('./NoticesPage.vue'),
  },
]
