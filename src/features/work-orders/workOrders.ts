import type { WorkOrderDetail, WorkOrderPrincipal, WorkOrderStatusCounts } from '@/api/records/workOrders'
import { foramtDict, looselyEqual } from '@/app/values'

/** The statuses in the order of their tabs. */
export const tabs = [
  { label: '已逾期', value: 6 },
  { label: '进行中', value: 2 },
  { label: '未开始', value: 1 },
  { label: '已完成', value: 3 },
  { label: '已复核', value: 4 },
  { label: '已取消', value: 5 },
] as const

export type StatusKey = Exclude<keyof WorkOrderStatusCounts, 'total'>

/** Where the counts of a status stand. */
export const tabStatusKey: Record<number, StatusKey> = {
  1: 'notStart',
  2: 'underway',
  3: 'completed',
  4: 'scored',
  5: 'canceled',
  6: 'overdue',
}

/** In the order in which a list looks for a status with work in it. */
export const handleTabStatusKey: Record<StatusKey, string> = {
  overdue: '6',
  notStart: '1',
  underway: '2',
  completed: '3',
  scored: '4',
  canceled: '5',
}

/** By status, the first for 1. */
export const backgroundColorList = [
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

export const typeList = [
  { label: '全部', value: '' },
  { label: '工单', value: 3 },
  { label: '闪记', value: 1 },
  { label: '问题', value: 2 },
]

export const searchFileType = [
  { value: '', label: '全部' },
  { value: 2, label: '无文件协同' },
  { value: 1, label: '文件协同' },
]

export const transferList = [
  { label: '单次转派', value: 1 },
  { label: '永久转派', value: 2 },
]

/** What a list of work orders asks for. */
export const SearchForm = (status = 1, hasCooperativeFile: number | string = '') => ({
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
export type SearchForm = ReturnType<typeof SearchForm>

/** The badge of a principal's part. */
export const statusText = ({ status, schedule }: Partial<WorkOrderPrincipal>) =>
  Number(status) === 2 ? `${schedule ?? 0}%` : foramtDict(tabs, status)

/** What an item is called on its card and page; the filters say "问题" for a share. */
export const typeName = (type?: number) => ({ 1: '闪记', 2: '分享' })[Number(type)] ?? '工单'

/** A flash note or a question as the work order that it becomes. */
export const flashToWordOrder = (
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

/** What someone may do with one principal's part, in the order of the icons. */
export type PartAction =
  | 'transformWordOrder'
  | 'checkmark'
  | 'schedule'
  | 'comment'
  | 'transfer'
  | 'cancelWordOrder'
  | 'deletePerson'

export function partActions(
  { type, initiator }: Pick<WorkOrderDetail, 'type' | 'initiator'>,
  { status, principal }: Pick<WorkOrderPrincipal, 'status' | 'principal'>,
  userId: string,
): PartAction[] {
  const isInitiator = looselyEqual(initiator, userId)
  const isPrincipal = looselyEqual(principal, userId)
  const open = [1, 2, 6].includes(Number(status))
  const allowed: Record<PartAction, boolean> = {
    transformWordOrder: type !== 3,
    checkmark: isInitiator && Number(status) === 3,
    schedule: isPrincipal && open && type === 3,
    comment: true,
    transfer: (isInitiator || isPrincipal) && open && type !== 2,
    cancelWordOrder: isInitiator && open,
    deletePerson: isInitiator,
  }
  return (Object.keys(allowed) as PartAction[]).filter(action => allowed[action])
}
