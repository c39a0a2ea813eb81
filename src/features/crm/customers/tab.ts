import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = { value: 1, label: '客户信息', loadComponent: () => import('./InfoTab.vue') }
