import type { PageRecord } from '@/app/navigation/pageTable'

const friendPage = (path: string, title: string, component: PageRecord['component']): PageRecord => ({
  path: `/friend_packages/friend-list/${path}`,
  title,
  component,
})

const choicePage = (path: string, component: PageRecord['component']): PageRecord => ({
  path: `/subPackages/upcoming/${path}`,
  title: '组织架构',
  component,
})

export const pages: PageRecord[] = [
  choicePage('choose-person', () => import('./choose/ChoosePersonPage.vue')),
  choicePage('choose-person-list', () => import('./choose/ChooseFromListPage.vue')),
  choicePage('organization-users', () => import('./choose/ChooseFromDepartmentsPage.vue')),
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
  friendPage('friends', '我的好友', () => import('./friends/FriendsPage.vue')),
  friendPage('add-friend', '添加好友', () => import('./friends/AddFriendPage.vue')),
  friendPage('friend-applicationList/index', '新的朋友', () => import('./friends/ApplicationsPage.vue')),
  friendPage('friend-group/index', '我的分组', () => import('./friends/FriendGroupsPage.vue')),
  friendPage('friend-group/add', '添加分组', () => import('./friends/FriendGroupPage.vue')),
  friendPage('friend-group/select-friend-item', '选择好友', () => import('./friends/ChooseFriendsPage.vue')),
  friendPage('frequent-friends', '常用联系人', () => import('./lists/FrequentPage.vue')),
  friendPage('group-list', '我的群聊', () => import('./lists/GroupListPage.vue')),
  friendPage('black-list/index', '通讯录黑名单', () => import('./lists/BlackListPage.vue')),
  friendPage('tourist-list', '游客列表', () => import('./lists/VisitorsPage.vue')),
  {
    path: '/subPackages/morvaServer/morvaServer',
    title: 'Morva客服',
    component: () => import('./lists/CustomerServicePage.vue'),
  },
]
