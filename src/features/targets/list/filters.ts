import type { FilterConfig } from '@/components/search/filterConfig'
import { targetStatusList } from '../rules'

export const blankSearch = (title = '') => ({
  title,
  headUserId: '',
  createUserId: '',
  /** First and last day. Each can be empty. */
  startTime: '',
  endTime: '',
  status: '' as number | '',
})

export const filterFields: FilterConfig[] = [
  { name: '时间段', view: 'Period', key: 'startTime' },
  { name: '状态', view: 'Tabs', key: 'status', tabsList: targetStatusList, customClass: 'tab-box' },
  { name: '创建人', view: 'Person', key: 'createUserId' },
  { name: '负责人', view: 'Person', key: 'headUserId' },
]
