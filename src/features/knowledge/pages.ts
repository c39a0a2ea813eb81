import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/subPackages/knowledge/index',
    title: '智库',
    component: () => import('./home/KnowledgePage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/knowledge_packages/knowledge/details',
    title: '文章详情',
    component: () => import('./details/ArticlePage.vue'),
    // People who received the link through WeChat may have no account.
    signedOut: true,
  },
  {
    path: '/knowledge_packages/knowledge/videoList/index',
    title: '视频',
    component: () => import('./videos/VideosPage.vue'),
    window: { navigationBarBackgroundColor: '#000', navigationBarTextStyle: 'white' },
  },
  {
    path: '/subPackages/spaceKnowledge/index',
    title: '友商空间',
    component: () => import('./spaces/SpacesPage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/subPackages/spaceKnowledge/mySpaceKnowledge',
    title: '我的空间',
    component: () => import('./spaces/SpacePage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/subPackages/spaceKnowledge/details',
    title: '文章详情',
    component: () => import('./details/ArticlePage.vue'),
    signedOut: true,
  },
  {
    path: '/knowledge_packages/knowledge/publish',
    title: '发布文章',
    component: () => import('./publish/PublishPage.vue'),
  },
  {
    path: '/subPackages/spaceKnowledge/publish',
    title: '发布空间文章',
    component: () => import('./publish/PublishPage.vue'),
  },
  {
    path: '/knowledge_packages/knowledge/release/index',
    title: '我的发布',
    component: () => import('./own/ReleasePage.vue'),
    window: { enablePullDownRefresh: true },
  },
  {
    path: '/knowledge_packages/knowledge/memo/index',
    title: '便签',
    component: () => import('./own/MemoPage.vue'),
  },
]
