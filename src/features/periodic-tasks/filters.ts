import type { MoreSearchField } from '@/components/search/moreSearch'
import { statusList } from './tables'

export const blankSearch = () => ({
  title: '',
  startTime: '',
  endTime: '',
  status: '' as number | '',
  createUserId: '',
})

export const moreSearchType: MoreSearchField[] = [
  { name: '时间段', key: 'startTime', view: 'Period' },
  { name: '状态', key: 'status', view: 'Tabs', tabsList: [{ label: '全部', value: '' }, ...statusList] },
  { name: '创建人', key: 'createUserId', view: 'Person' },
]

/** Both days of a period count as a whole. */
export const withWholeDays = <Form extends Pick<ReturnType<typeof blankSearch>, 'startTime' | 'endTime'>>(
  form: Form,
): Form =>
  form.startTime && form.endTime
    ? { ...form, startTime: `${form.startTime} 00:00:00`, endTime: `${form.endTime} 23:59:59` }
    : form
