import type { Id, Page } from './records/common'
import type {
  ScheduleRecord,
  TransferRecord,
  WorkOrder,
  WorkOrderDetail,
  WorkOrderRoleTotals,
  WorkOrderStatusCounts,
} from './records/workOrders'
import { getOrganizing } from './people'
import { del, get, path, post, put, request } from './request'

/** A work order has occurrences ("details"). Each occurrence has assignees ("principals"). */

export const addOrEdit = (order: { workOrderId?: Id }) =>
  order.workOrderId
    ? put<string>('/workOrder/updateByWorkOrder', order)
    : post<string>('/workOrder/insertByAddBo', order)
export const transformWordOrder = (order: object) => put('/workOrder/modifyToWorkOrder', order)
export const getWorkOrderCycle = (workOrderId: Id) =>
  get<WorkOrder>(path('/workOrder/getWorkOrderById', workOrderId))
export const delTWorkOrderStart = (id: Id) => del(path('/workOrder/delTWorkOrder', id))

export const getList = (query: object) =>
  get<Page<WorkOrderDetail>>('/workOrder/queryWorkOrderDetailList', query)
export const getWorkOrderInfo = (detailId: Id) =>
  get<WorkOrderDetail>(path('/workOrder/queryByWorkOrderDetailId', detailId))
/** Returns a work order for a card in a chat, with only the first two assignees. Errors aren't shown. */
export const getCardOrder = (detailId: Id) =>
  request<WorkOrderDetail>({
    url: path('/workOrder/queryByWorkOrderDetailId', detailId),
    data: { inShort: 1 },
    quiet: true,
  })
export const changeWordOrderTime = (change: { workOrderDetailId: Id; startTime: string; endTime: string }) =>
  post('/workOrder/modifyWorkOrderCycle', change)
export const keyPointsChange = ({
  isEmphasis,
  workOrderDetailId,
}: {
  isEmphasis?: Id
  workOrderDetailId: Id
}) =>
  put(path(Number(isEmphasis) === 1 ? '/workOrder/markEmphasis' : '/workOrder/deEmphasis', workOrderDetailId))
export const delTWorkOrderDetail = (detailId: Id) => del(path('/workOrder/delTWorkOrderDetail', detailId))

export const getStatusStatistics = (query: object) =>
  get<WorkOrderStatusCounts>('/workOrder/getWorkOrderStatisticsForStatus', query)
export const getWorkOrderStatusNub = getStatusStatistics
export const getWOrderTotal = (query: object) =>
  get<WorkOrderRoleTotals>('/workOrder/getWorkOrderShowTypeTotal', query)
export const getUnreadNub = (query: object) => get<number>('/workOrder/workOrderDetailCount', query)
export const getWorkOrderUnread = getUnreadNub

/** Adds (`type` 1) or removes (2) assignees. */
export const addOrDeleteWorkOrder = (change: {
  type: 1 | 2
  workOrderId: Id
  workOrderDetailId: Id
  principalIds: Id[]
}) => post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', change)
export const cancelWordOrder = (principalId: Id) =>
  put(path('/workOrder/workOrderDetailPrincipalCancel', principalId))
export const wordOrderTransfer = (transfer: object) =>
  put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
export const getTransferList = (principalId: Id) =>
  get<TransferRecord[]>(path('/workOrder/queryTransferByWorkOrderDetailPrincipalId', principalId))
export const scheduleUpdate = (progress: object) => put('/workOrder/addPrincipalSchedule', progress)
export const getScheduleUpdateList = (principalId: Id) =>
  get<ScheduleRecord[]>(path('/workOrder/queryByWorkOrderDetailPrincipalId', principalId))
export const wordOrderCheck = (score: object) => put('/workOrder/workOrderDetailPrincipalScore', score)

export const getOrganizingList = getOrganizing
/** Pictures of the carousel on the tab "工作台". */
export const pictureList = (query: { pageNum: number; pageSize: number; picType: string; status: number }) =>
  get<Page<{ picUrl: string }>>('/system/picture/list', query)
