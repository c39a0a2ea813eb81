import type { CustomerTab } from '../customerTabs'
import QuotationViews from './QuotationViews.vue'

export const tab: CustomerTab = { value: 6, label: '报价', host: QuotationViews }
