import type { PageRecord } from '@/app/pageTable'

const window = { softinputMode: 'adjustResize' } as const

export const pages: PageRecord[] = [
  {
    path: '/common_packages/editor/index',
    title: '编辑器',
    window,
    component: () => import('./EditorPage.vue'),
  },
  {
    path: '/common_packages/newEditor/index',
    title: '编辑器',
    window,
    component: () => import('./HtmlEditorPage.vue'),
  },
]
