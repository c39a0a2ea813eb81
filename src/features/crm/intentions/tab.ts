import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = {
  value: 3,
  label: '意向产品',
  loadComponent: () => import('./IntentionsTab.vue'),
}
