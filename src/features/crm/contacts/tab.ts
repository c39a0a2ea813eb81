import type { CustomerTab } from '../customerTabs'
import ContactsTab from './ContactsTab.vue'

export const tab: CustomerTab = { value: 2, label: '人员信息', host: ContactsTab }
