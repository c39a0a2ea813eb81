import type { PageRecord } from '@/app/pageTable'

export const pages: PageRecord[] = [
  { path: '/pages/tabbar/tabbar', title: '', component: () => import('./TabPage.vue'), isQuit: true },
  {
    path: '/subPackages/qrCodePage/qrCodePage',
    title: '我的分享码',
    component: () => import('./QrCodePage.vue'),
  },
]
