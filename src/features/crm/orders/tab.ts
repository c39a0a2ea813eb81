import type { CustomerTab } from '../customerTabs'
import OrderTab from './OrderTab.vue'

export const tab: CustomerTab = { value: 4, label: '订单', host: OrderTab }
