import type { PageRecord } from '@/app/navigation/pageTable'

const folder = '/cloud_packages/cloud'

export const pages: PageRecord[] = [
  { path: '/subPackages/cloudDrive/index', title: '云盘', component: () => import('./DrivePage.vue') },
  {
    path: `${folder}/folder-details`,
    window: { enablePullDownRefresh: true },
    component: () => import('./FolderPage.vue'),
  },
  { path: `${folder}/move-list`, title: '移动', component: () => import('./MovePage.vue') },
  { path: `${folder}/recycle-bin`, title: '回收站', component: () => import('./RecycleBinPage.vue') },
  { path: `${folder}/cloud`, title: '传输列表', component: () => import('./TransfersPage.vue') },
]
