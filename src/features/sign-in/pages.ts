import type { PageRecord } from '@/app/navigation/pageTable'

const folder = '/tui_packages/TUI-Login'

export const pages: PageRecord[] = [
  { path: `${folder}/login`, component: () => import('./SignInPage.vue'), signedOut: true, isQuit: true },
  { path: `${folder}/new_register`, component: () => import('./RegisterPage.vue'), signedOut: true },
  {
    path: `${folder}/enterpriseRegister`,
    component: () => import('./CompanyRequestPage.vue'),
    signedOut: true,
  },
  { path: `${folder}/ipConf`, component: () => import('./ServerPage.vue'), signedOut: true },
]
