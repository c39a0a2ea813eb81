/** What the page of orders, or the tab of a customer, shows: the list, or something of one order. */
export type OrderView =
  | { name: 'List' }
  | { name: 'Info' | 'CollectionPlan' | 'PaymentPlanList'; orderInfoId: string }
  /** Without an id the order is new; `isAnother` makes a new one of an old one. */
  | { name: 'Edit'; orderInfoId?: string; isAnother?: boolean }
