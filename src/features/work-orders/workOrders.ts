import type {
  WorkOrderDetail,
  WorkOrderPrincipal,
  WorkOrderRoleTotals,
  WorkOrderStatusCounts,
} from '@/api/records/workOrders'
import { labelOf } from '@/app/formatting/values'
import type { FilterConfig } from '@/components/search/filterConfig'
import { statusTabs, statusCountFields, type StatusCountField } from './rules'

export { statusTabs as tabs, statusCountFields as statusCountFields }

/** In the order in which a list that is opened looks for a status with work in it. */
const statusOrder: Record<StatusCountField, string> = {
  overdue: '6',
  notStart: '1',
  underway: '2',
  completed: '3',
  scored: '4',
  canceled: '5',
}

/** What a list asks for beside a status that it has chosen by itself. */
const timeTypes: Record<number, number> = { 1: 3, 2: 1, 3: 2, 4: 4, 5: 5, 6: 1 }

type Counts = Partial<WorkOrderStatusCounts>

/** The first status with work in it: after a change of role in the order of the tabs, otherwise overdue work first. */
export function statusWithWork(counts: Counts, after: 'show' | 'role') {
  const statuses: number[] =
    after === 'role' ? statusTabs.map(({ value }) => value) : Object.values(statusOrder).map(Number)
  const status = statuses.find(status => counts[statusCountFields[status]])
  return status ? { status, timeType: timeTypes[status] } : undefined
}

/** The colour of status 1 stands first. */
const backgroundColorList = [
  'rgb(204,204,204)',
  'rgb(0,86,179)',
  'rgb(40,167,69)',
  'rgb(255,165,0)',
  'rgb(170,170,170)',
  'rgb(220,53,69)',
]

export const showTypeList = [
  { label: '我发起的', value: 1, name: 'initiator' },
  { label: '我负责的', value: 2, name: 'principal' },
  { label: '抄送我的', value: 3, name: 'carbon' },
] as const

/** Which statuses wait for someone in that role; their counts are red. */
const waiting: Record<number, StatusCountField[]> = {
  1: ['notStart', 'underway', 'completed', 'overdue'],
  2: ['notStart', 'underway', 'overdue'],
}
export const waitsForAction = (showType: number, status: number) =>
  waiting[showType]?.includes(statusCountFields[status]) ?? false

/** The counts on the tabs of the roles. */
export function roleCounts({ initiator, principal, carbon }: Partial<WorkOrderRoleTotals> = {}) {
  const sum = (counts: Counts = {}, keys: StatusCountField[]) =>
    keys.reduce((total, key) => total + (counts[key] ?? 0), 0)
  return {
    initiator: sum(initiator, waiting[1]),
    principal: sum(principal, waiting[2]),
    carbon: carbon?.total ?? 0,
  }
}

const typeList = [
  { label: '全部', value: '' },
  { label: '工单', value: 3 },
  { label: '闪记', value: 1 },
  { label: '问题', value: 2 },
]

const searchFileType = [
  { value: '', label: '全部' },
  { value: 2, label: '无文件协同' },
  { value: 1, label: '文件协同' },
]

export const moreSearchConf: FilterConfig[] = [
  { name: '类型', key: 'type', view: 'Tabs', tabsList: typeList },
  {
    name: '是否有协同文件',
    key: 'hasCooperativeFile',
    view: 'Tabs',
    tabsList: searchFileType,
    customClass: 'tab-box',
  },
  { name: '开始时间', key: 'startTime', view: 'TimeSelect' },
  { name: '结束时间', key: 'endTime', view: 'TimeSelect' },
  { name: '负责人', key: 'principal', view: 'People' },
]

export const transferList = [
  { label: '单次转派', value: 1 },
  { label: '永久转派', value: 2 },
]

/** What the initiator gives one to five stars for. */
export const scores = [
  { label: '质量评分：', key: 'qualityScore' },
  { label: '响应速度：', key: 'responseSpeed' },
  { label: '足智多谋：', key: 'resourceful' },
] as const

/** What a list of work orders asks for. */
export const blankSearch = (status = 1, hasCooperativeFile: number | string = '') => ({
  showType: 1,
  title: '',
  hasCooperativeFile,
  isRepetition: '',
  initiator: '',
  /** Ids joined by ",". */
  principal: '',
  pageNum: 1,
  pageSize: 10,
  status,
  type: 3 as number | string,
  startTime: '',
  endTime: '',
  /** Goes with a status that the list has chosen by itself. */
  timeType: undefined as number | undefined,
})
export type SearchForm = ReturnType<typeof blankSearch>

/** The badge of a principal's part. */
export const statusText = ({ status, schedule }: Partial<WorkOrderPrincipal>) =>
  Number(status) === 2 ? `${schedule ?? 0}%` : labelOf(statusTabs, status)

/** Its chip. */
export const partStatusChip = (part: Pick<WorkOrderPrincipal, 'status' | 'schedule'>) => ({
  label: statusText(part),
  color: backgroundColorList[part.status - 1],
})

/** What an item is called on its card and page; the filters say "问题" for a share. */
export const typeName = (type?: number) => ({ 1: '闪记', 2: '分享' })[Number(type)] ?? '工单'

/** A flash note or a question as the work order that it becomes. */
export const noteAsWorkOrder = (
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
