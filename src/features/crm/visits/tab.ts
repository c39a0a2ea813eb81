import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = { value: 7, label: '拜访', loadComponent: () => import('./VisitViews.vue') }
