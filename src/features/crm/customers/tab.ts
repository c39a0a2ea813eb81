import type { CustomerTab } from '../customerTabs'
import InfoTab from './InfoTab.vue'

export const tab: CustomerTab = { value: 1, label: '客户信息', host: InfoTab }
