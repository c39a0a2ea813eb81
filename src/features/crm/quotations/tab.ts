import type { CustomerTab } from '../customerTabs'

export const tab: CustomerTab = {
  value: 6,
  label: '报价',
  loadComponent: () => import('./QuotationViews.vue'),
}
