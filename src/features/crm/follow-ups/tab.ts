import type { CustomerTab } from '../customerTabs'
import FollowUpsTab from './FollowUpsTab.vue'

export const tab: CustomerTab = { value: 8, label: '跟进', host: FollowUpsTab }
