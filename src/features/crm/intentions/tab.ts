import type { CustomerTab } from '../customerTabs'
import IntentionsTab from './IntentionsTab.vue'

export const tab: CustomerTab = { value: 3, label: '意向产品', host: IntentionsTab }
