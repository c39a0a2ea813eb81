import type { PageRecord } from '@/app/navigation/pageTable'

export const pages: PageRecord[] = [
  {
    path: '/common_packages/htmlView/htmlView',
    window: { navigationBarBackgroundColor: 'var(--primary-strong)', navigationBarTextStyle: 'white' },
    component: () => import('./WebViewPage.vue'),
    // The privacy policy can be read before signing in.
    signedOut: true,
  },
]
