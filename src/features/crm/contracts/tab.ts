import type { CustomerTab } from '../customerTabs'
import ContractViews from './ContractViews.vue'

export const tab: CustomerTab = { value: 5, label: '合同', host: ContractViews }
