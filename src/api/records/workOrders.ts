/** 1 not begun, 2 underway, 3 completed, 4 scored, 5 cancelled, 6 overdue. */
export type WorkOrderStatus = 1 | 2 | 3 | 4 | 5 | 6

/** Assignee of one occurrence of a work order. */
export interface WorkOrderPrincipal {
  workOrderDetailPrincipalId: string
  /** A `userId`. */
  principal: string
  principalUserCode: string
  principalNickName: string
  principalAvatar: string
  status: WorkOrderStatus
  /** Progress in percent. */
  schedule: number
  /** Files, as JSON text. Lists of work orders leave out those of other assignees. */
  voucher?: string
  /** Remark of the last progress report. Lists leave out this field and those below. */
  remark?: string
  updateTime?: string
  /** From 1 to 5, set by the review. */
  qualityScore?: number
  responseSpeed?: number
  resourceful?: number
}

/** Common fields of work orders and their occurrences. Files are JSON text. */
interface WorkOrderContent {
  workOrderId: string
  /** 1 quick note, 2 question, 3 work order. */
  type: 1 | 2 | 3
  title: string
  /** HTML. */
  description: string
  startTime: string
  endTime: string
  /** 1 has a time limit, 2 has none. */
  hasLimit: 1 | 2
  /** 1 single, 2 recurring. */
  isRepetition: 1 | 2
  /** 2: progress reports require a file. */
  isNeedVoucher: 1 | 2
  initiator: string
  attachment: string
  cooperativeFile: string
}

/** One occurrence of a work order. */
export interface WorkOrderDetail extends WorkOrderContent {
  workOrderDetailId: string
  status: WorkOrderStatus
  /** 2: the user has marked the work order as important. */
  isEmphasis: 1 | 2
  initiatorNickName: string
  initiatorAvatar: string
  /** How often the period of this occurrence was changed. */
  cycleUpdateNum: number
  /** The user is no longer involved, and can only read the work order. */
  readOnly?: boolean
  workOrderDetailPrincipalVos: WorkOrderPrincipal[]
  /** Number of all assignees. `workOrderDetailPrincipalVos` has the first 50 and the user in lists, two in chats. */
  principalCount?: number
}

/** How often a work order recurs. Fields that don't belong to its `timeType` are empty. */
export interface Repetition {
  /** 1 daily, 2 weekly, 3 monthly. */
  timeType: 1 | 2 | 3
  /** "08:00" */
  repetitionStartTime: string
  repetitionEndTime: string
  /** 1 Monday to 7 Sunday. */
  repetitionStartWeekday: number | ''
  repetitionEndWeekday: number | ''
  /** 1 to 30, or 32 for the last day of the month (not 31). */
  repetitionStartDate: number | ''
  repetitionEndDate: number | ''
}

/** A work order with its recurrence, for editing. */
export interface WorkOrder extends WorkOrderContent, Repetition {
  status: number
  /** `userId`s of the assignees, joined by ",". */
  principal: string
  /** Names, by `userId`, of assignees who are not in the user's organisation tree: friends and leavers. */
  names: Record<string, string>
  /** Weekdays without an occurrence, from 1 to 7, joined by ",". */
  skipDayOfWeek: string
  carbonList: { carbon: string }[]
  workOrderStatisticsVos: { workOrderDetailId: string; startTime: string; endTime: string }[]
}

export interface ScheduleRecord {
  createBy: string
  schedule: number
  remark: string
  /** Files, as JSON text. */
  voucher: string
  createTime: string
}

export interface TransferRecord {
  workOrderDetailPrincipalTransferId: string
  newNickName: string
  createNickname: string
  createTime: string
}

export interface WorkOrderStatusCounts {
  notStart: number
  underway: number
  completed: number
  scored: number
  canceled: number
  overdue: number
  total: number
}

export interface WorkOrderRoleTotals {
  initiator: WorkOrderStatusCounts
  principal: WorkOrderStatusCounts
  carbon: { total: number }
}
