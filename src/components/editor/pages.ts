import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/editor/index',
    title: '编辑器',
    component: () => import('./EditorPage.vue'),
  },
  {
    path: '/common_packages/newEditor/index',
    title: '编辑器',
    component: () => import('./ReportEditorPage.vue'),
  },
]
