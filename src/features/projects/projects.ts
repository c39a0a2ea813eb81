import { getProjectTypeList } from '@/api/projects'
import type { FilterOption } from '@/components/search/filterConfig'

/** The tabs of the list. */
export const dateRanges = [
  { label: '全部', value: 1 },
  { label: '审核', value: 4 },
  { label: '我负责', value: 2 },
  { label: '我发起的', value: 3 },
  { label: '待我操作', value: 5 },
]

export const searchStatus: FilterOption[] = [
  { label: '全部', value: '' },
  { label: '待处理', value: 1 },
  { label: '审核成功', value: 2 },
  { label: '已驳回', value: 3 },
  { label: '已发布', value: 4 },
  { label: '已取消', value: 5 },
  { label: '已完成', value: 6 },
  { label: '已复核', value: 7 },
]

/** How far the steps are that wait for the user. */
export const stepStatuses: FilterOption[] = [
  { label: '全部', value: '' },
  { label: '未进行', value: 1 },
  { label: '进行中', value: 2 },
  { label: '已完成', value: 3 },
]

/** How often something is done: each day, week … */
export const unitList = [
  { label: '日', value: 1 },
  { label: '周', value: 2 },
  { label: '月', value: 3 },
  { label: '季', value: 4 },
  { label: '年', value: 5 },
]

/** What the list asks for. Another tab begins with a fresh one. */
export const blankSearch = (operation = 1) => ({
  operation,
  title: '',
  status: '' as number | string,
  /** A department or a person, who is in charge. */
  userId: '',
  targetType: '',
  /** For steps. */
  detailStatus: '' as number | string,
})

/** The kinds of projects, as choices. */
export async function loadTypes() {
  const types = (await getProjectTypeList())?.data
  return types && [{ label: '全部', value: '' }, ...types.map(({ id, name }) => ({ label: name, value: id }))]
}
