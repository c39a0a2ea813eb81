import type { PageRecord } from '@/app/navigation/pageTable'

const folder = '/subPackages/importList'

export const pages: PageRecord[] = [
  {
    path: `${folder}/importList`,
    title: '重点列表',
    window: { enablePullDownRefresh: true },
    component: () => import('./KeyItemsPage.vue'),
  },
  { path: `${folder}/search`, title: '重点搜索', component: () => import('./SearchPage.vue') },
  { path: `${folder}/importDetail`, title: '重点详情', component: () => import('./KeyItemPage.vue') },
  { path: `${folder}/importDIY`, title: '自定义重点', component: () => import('./AddPage.vue') },
]
