import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = { value: 4, label: '订单', loadComponent: () => import('./OrderViews.vue') }
