import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = {
  value: 5,
  label: '合同',
  loadComponent: () => import('./ContractViews.vue'),
}
