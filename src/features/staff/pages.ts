import type { PageRecord } from '@/app/navigation/pageTable'

const folder = '/subPackages/New-work-order'
/** An empty page with a title bar. */
const blank = () => import('@/components/PageFrame.vue')

export const pages: PageRecord[] = [
  { path: `${folder}/superior/index`, title: '上级', component: () => import('./SuperiorPage.vue') },
  { path: `${folder}/subordinate/index`, title: '下级', component: () => import('./SubordinatePage.vue') },
  { path: `${folder}/my/index`, title: '我的', component: blank },
  { path: `${folder}/other/index`, title: '其他', component: blank },
]
