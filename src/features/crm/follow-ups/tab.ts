import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = { value: 8, label: '跟进', loadComponent: () => import('./FollowUpsTab.vue') }
