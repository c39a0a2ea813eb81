import type { FilterConfig } from '@/components/search/filterConfig'
import { statusList } from './options'

export const blankSearch = () => ({
  title: '',
  startTime: '',
  endTime: '',
  status: '' as number | '',
  createUserId: '',
})

export const filterFields: FilterConfig[] = [
  { name: '时间段', key: 'startTime', view: 'Period' },
  { name: '状态', key: 'status', view: 'Tabs', tabsList: [{ label: '全部', value: '' }, ...statusList] },
  { name: '创建人', key: 'createUserId', view: 'Person' },
]

/** Adds times, so that the period includes its whole first and last day. */
export const withWholeDays = <Form extends Pick<ReturnType<typeof blankSearch>, 'startTime' | 'endTime'>>(
  form: Form,
): Form =>
  form.startTime && form.endTime
    ? { ...form, startTime: `${form.startTime} 00:00:00`, endTime: `${form.endTime} 23:59:59` }
    : form
