import type { PageRecord } from '@/app/navigation/pageTable'

const groupPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/subPackages/TUI-Chat/${path}`,
  title,
  component,
})

/** Pages with fixed content. The rest of the app has no links to them yet. */
const activityPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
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
  activityPage('voteList/index', '群投票', () => import('./activities/VoteListPage.vue')),
  activityPage('voteList/add', '发起投票', () => import('./activities/VoteAddPage.vue')),
  activityPage('voteList/details', '群投票详情', () => import('./activities/VoteDetailsPage.vue')),
  activityPage('conferenceList/index', '群会议', () => import('./activities/ConferenceListPage.vue')),
  activityPage('conferenceList/add', '创建会议', () => import('./activities/ConferenceAddPage.vue')),
  activityPage('conferenceList/details', '会议详情', () => import('./activities/ConferenceDetailsPage.vue')),
  activityPage('noticeActivityList/index', '公告/活动', () => import('./activities/ActivityListPage.vue')),
  activityPage('noticeActivityList/add', '新建公告/活动', () => import('./activities/ActivityAddPage.vue')),
]
