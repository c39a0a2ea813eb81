import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = {
  value: 2,
  label: '人员信息',
  loadComponent: () => import('./ContactsTab.vue'),
}
