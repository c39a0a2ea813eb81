export interface WorkOrder {
  workOrderId: string
}

/** One occurrence of a work order. */
export interface WorkOrderDetail {
  workOrderDetailId: string
  workOrderId: string
  isEmphasis?: number
}

/** One person's part in an occurrence. */
export interface WorkOrderPrincipal {
  workOrderDetailPrincipalId: string
  schedule: number
  status: number
}

export interface ScheduleRecord {
  schedule: number
  remark: string
  /** JSON text of the attached files. */
  voucher: string
  createTime: string
}

export interface TransferRecord {
  createTime: string
}

export interface StatusCount {
  status: number
  total: number
}
