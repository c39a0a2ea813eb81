import type { PageRecord } from '@/app/navigation/pageTable'

const blue = {
  navigationBarBackgroundColor: 'var(--primary-strong)',
  navigationBarTextStyle: 'white',
} as const

export const pages: PageRecord[] = [
  {
    path: '/subPackages/socialCircle/index',
    title: '商友圈',
    window: { ...blue, enablePullDownRefresh: true },
    component: () => import('./FeedPage.vue'),
  },
  {
    path: '/subPackages/socialCircle/detail',
    title: '动态详情',
    window: blue,
    component: () => import('./PostPage.vue'),
  },
  {
    path: '/subPackages/socialCircle/create',
    title: '发布动态',
    component: () => import('./posting/CreatePage.vue'),
  },
  {
    path: '/subPackages/socialCircle/visibility',
    title: '谁可以看',
    component: () => import('./posting/VisibilityPage.vue'),
  },
  {
    path: '/subPackages/socialCircle/friendList',
    title: '选择好友',
    window: blue,
    component: () => import('./posting/FriendListPage.vue'),
  },
]
