import type { CustomerTab } from '../customerTabs'
import VisitViews from './VisitViews.vue'

export const tab: CustomerTab = { value: 7, label: '拜访', host: VisitViews }
