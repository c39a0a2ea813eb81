import type {
  WorkOrderDetail,
  WorkOrderPrincipal,
  WorkOrderRoleTotals,
  WorkOrderStatusCounts,
} from '@/api/records/workOrders'
import { labelOf } from '@/app/formatting/values'
import type { FilterConfig } from '@/components/search/filterConfig'
import { statusTabs, statusCountFields, type StatusCountField } from './rules'

export { statusTabs, statusCountFields }

/** When a list is shown or searched, it selects the first of these statuses that has work orders. */
const statusPriority: Record<StatusCountField, string> = {
  overdue: '6',
  notStart: '1',
  underway: '2',
  completed: '3',
  scored: '4',
  canceled: '5',
}

/** The request parameter `timeType`, by status. */
const timeTypes: Record<number, number> = { 1: 3, 2: 1, 3: 2, 4: 4, 5: 5, 6: 1 }

type Counts = Partial<WorkOrderStatusCounts>

/**
 * Returns the first status that has work orders: in the order of the tabs if the role has changed, otherwise by
 * `statusPriority`.
 */
export function statusWithWork(counts: Counts, event: 'show' | 'role') {
  const statuses: number[] =
    event === 'role' ? statusTabs.map(({ value }) => value) : Object.values(statusPriority).map(Number)
  const status = statuses.find(status => counts[statusCountFields[status]])
  return status ? { status, timeType: timeTypes[status] } : undefined
}

/** Colours by status, beginning with status 1. */
const statusColors = [
  'rgb(204,204,204)',
  'rgb(0,86,179)',
  'rgb(40,167,69)',
  'rgb(255,165,0)',
  'rgb(170,170,170)',
  'rgb(220,53,69)',
]

export const roleList = [
  { label: '我发起的', value: 1, name: 'initiator' },
  { label: '我负责的', value: 2, name: 'principal' },
  { label: '抄送我的', value: 3, name: 'carbon' },
] as const

/** Statuses of unfinished work orders, by role. Initiators still have to review completed ones. */
const pendingStatuses: Record<number, StatusCountField[]> = {
  1: ['notStart', 'underway', 'completed', 'overdue'],
  2: ['notStart', 'underway', 'overdue'],
}
export const isPending = (showType: number, status: number) =>
  pendingStatuses[showType]?.includes(statusCountFields[status]) ?? false

export function roleCounts({ initiator, principal, carbon }: Partial<WorkOrderRoleTotals> = {}) {
  const sum = (counts: Counts = {}, keys: StatusCountField[]) =>
    keys.reduce((total, key) => total + (counts[key] ?? 0), 0)
  return {
    initiator: sum(initiator, pendingStatuses[1]),
    principal: sum(principal, pendingStatuses[2]),
    carbon: carbon?.total ?? 0,
  }
}

const typeOptions = [
  { label: '全部', value: '' },
  { label: '工单', value: 3 },
  { label: '闪记', value: 1 },
  { label: '问题', value: 2 },
]

const fileOptions = [
  { value: '', label: '全部' },
  { value: 2, label: '无文件协同' },
  { value: 1, label: '文件协同' },
]

export const filterFields: FilterConfig[] = [
  { name: '类型', key: 'type', view: 'Tabs', tabsList: typeOptions },
  {
    name: '是否有协同文件',
    key: 'hasCooperativeFile',
    view: 'Tabs',
    tabsList: fileOptions,
    customClass: 'tab-box',
  },
  { name: '开始时间', key: 'startTime', view: 'TimeSelect' },
  { name: '结束时间', key: 'endTime', view: 'TimeSelect' },
  { name: '负责人', key: 'principal', view: 'People' },
]

export const transferOptions = [
  { label: '单次转派', value: 1 },
  { label: '永久转派', value: 2 },
]

/** Ratings of finished work. The initiator gives one to five stars for each. */
export const scoreFields = [
  { label: '质量评分：', key: 'qualityScore' },
  { label: '响应速度：', key: 'responseSpeed' },
  { label: '足智多谋：', key: 'resourceful' },
] as const

export const blankSearch = (status = 1, hasCooperativeFile: number | string = '') => ({
  showType: 1,
  title: '',
  hasCooperativeFile,
  isRepetition: '',
  initiator: '',
  /** Ids of the assignees, joined by ",". */
  principal: '',
  pageNum: 1,
  pageSize: 10,
  status,
  type: 3 as number | string,
  startTime: '',
  endTime: '',
  timeType: undefined as number | undefined,
})
export type SearchForm = ReturnType<typeof blankSearch>

export const statusText = ({ status, schedule }: Partial<WorkOrderPrincipal>) =>
  Number(status) === 2 ? `${schedule ?? 0}%` : labelOf(statusTabs, status)

export const partStatusChip = (part: Pick<WorkOrderPrincipal, 'status' | 'schedule'>) => ({
  label: statusText(part),
  color: statusColors[part.status - 1],
})

/** Name on cards and pages. Filters call type 2 "问题" instead. */
export const typeName = (type?: number) => ({ 1: '闪记', 2: '分享' })[Number(type)] ?? '工单'

export const noteToWorkOrder = (
  item: WorkOrderDetail,
  { startTime, endTime }: { startTime: string; endTime: string },
) => ({
  attachment: item.attachment,
  cooperativeFile: item.cooperativeFile,
  description: item.description,
  startTime,
  endTime,
  hasLimit: item.hasLimit,
  initiator: item.initiator,
  isNeedVoucher: item.isNeedVoucher,
  status: item.status || 1,
  title: item.title,
  workOrderDetailId: item.workOrderDetailId,
  workOrderId: item.workOrderId,
  type: 3,
})
