import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/tui_packages/TUI-Login/login',
    title: '登录',
    component: () => import('./SignInPage.vue'),
    signedOut: true,
    isQuit: true,
  },
]
