import type { Component } from 'vue'

/**
 * A tab on the page of a customer, exported by the `tab.ts` of a folder. Its component gets `id`, `customerInfo` and
 * `isStaff` (from `canManageCustomer`), and emits `refresh` to reload the customer.
 */
export interface CustomerTab {
  /** Position of the tab, from 1. */
  value: number
  label: string
  /** Loaded separately: loading all tabs at once took seconds on slow connections. */
  loadComponent: () => Promise<{ default: Component }>
}

export const customerTabs = Object.values(
  import.meta.glob<CustomerTab>('./*/tab.ts', { eager: true, import: 'tab' }),
).toSorted((one, other) => one.value - other.value)
