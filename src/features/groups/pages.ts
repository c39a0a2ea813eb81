import type { PageRecord } from '@/app/pageTable'

const groupPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/subPackages/TUI-Chat/${path}`,
  title,
  component,
})

/** Shows fixed content: no other page leads there yet. */
const samplePage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/tui_group_packages/group/${path}`,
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
  samplePage('voteList/index', '群投票', () => import('./samples/VoteListPage.vue')),
  samplePage('voteList/add', '发起投票', () => import('./samples/VoteAddPage.vue')),
  samplePage('voteList/details', '群投票详情', () => import('./samples/VoteDetailsPage.vue')),
  samplePage('conferenceList/index', '群会议', () => import('./samples/ConferenceListPage.vue')),
  samplePage('conferenceList/add', '创建会议', () => import('./samples/ConferenceAddPage.vue')),
  samplePage('conferenceList/details', '会议详情', () => import('./samples/ConferenceDetailsPage.vue')),
  samplePage('noticeActivityList/index', '公告/活动', () => import('./samples/ActivityListPage.vue')),
  samplePage('noticeActivityList/add', '新建公告/活动', () => import('./samples/ActivityAddPage.vue')),
]
