import type { PageRecord } from '@/app/navigation/pageTable'

const window = {
  navigationBarBackgroundColor: 'var(--primary-strong)',
  navigationBarTextStyle: 'white',
} as const

export const pages: PageRecord[] = [
  {
    path: '/common_packages/empty/empty',
    title: '',
    window,
    component: () => import('./ComingSoonPage.vue'),
  },
  {
    path: '/common_packages/Express/index',
    title: '物流信息',
    window,
    component: () => import('./ParcelPage.vue'),
  },
]
