import type { Component } from 'vue'

/**
 * A tab of the page of a customer, in `tab.ts` of its own folder. It gets `id`, the customer's, `customerInfo`, and
 * `isStaff`: whether the user works on the customer. After `refresh` the customer is loaded again.
 */
export interface CustomerTab {
  /** Its place in the line, from 1. */
  value: number
  label: string
  /** Fetched when the tab is opened: all of them took seconds on slow lines. */
  host: () => Promise<{ default: Component }>
}

export const customerTabs = Object.values(
  import.meta.glob<CustomerTab>('./*/tab.ts', { eager: true, import: 'tab' }),
).toSorted((one, other) => one.value - other.value)
