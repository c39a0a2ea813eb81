import type { CustomerTab } from '../customerTabs'
import OrderViews from './OrderViews.vue'

export const tab: CustomerTab = { value: 4, label: '订单', host: OrderViews }
