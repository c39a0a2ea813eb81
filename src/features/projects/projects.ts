import { getProjectTypeList } from '@/api/projects'
import type { FilterOption } from '@/components/search/filterConfig'

export const listTabs = [
  { label: '全部', value: 1 },
  { label: '审核', value: 4 },
  { label: '我负责', value: 2 },
  { label: '我发起的', value: 3 },
  { label: '待我操作', value: 5 },
]

export const statusOptions: FilterOption[] = [
  { label: '全部', value: '' },
  { label: '待处理', value: 1 },
  { label: '审核成功', value: 2 },
  { label: '已驳回', value: 3 },
  { label: '已发布', value: 4 },
  { label: '已取消', value: 5 },
  { label: '已完成', value: 6 },
  { label: '已复核', value: 7 },
]

export const stepStatusOptions: FilterOption[] = [
  { label: '全部', value: '' },
  { label: '未进行', value: 1 },
  { label: '进行中', value: 2 },
  { label: '已完成', value: 3 },
]

/** Units for the frequency of a step. */
export const unitList = [
  { label: '日', value: 1 },
  { label: '周', value: 2 },
  { label: '月', value: 3 },
  { label: '季', value: 4 },
  { label: '年', value: 5 },
]

/** Search parameters, reset when the tab changes. */
export const blankSearch = (operation = 1) => ({
  operation,
  title: '',
  status: '' as number | string,
  /** Id of a person or department. Finds the projects that they are responsible for. */
  userId: '',
  targetType: '',
  /** Only for the tab with project steps. */
  detailStatus: '' as number | string,
})

export async function loadTypes() {
  const types = (await getProjectTypeList())?.data
  return types && [{ label: '全部', value: '' }, ...types.map(({ id, name }) => ({ label: name, value: id }))]
}
