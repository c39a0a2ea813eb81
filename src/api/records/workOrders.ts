/** 1 not begun, 2 underway, 3 completed, 4 scored, 5 cancelled, 6 overdue. */
export type WorkOrderStatus = 1 | 2 | 3 | 4 | 5 | 6

/** One person's part in an occurrence. */
export interface WorkOrderPrincipal {
  workOrderDetailPrincipalId: string
  /** The `userId`. */
  principal: string
  principalUserCode: string
  principalNickName: string
  principalAvatar: string
  status: WorkOrderStatus
  /** Percent. */
  schedule: number
  /** JSON text of the files that the principal has handed in. Lists hold only the user's own. */
  voucher?: string
  /** Of the last report, as its time. Lists leave out both, and the scores. */
  remark?: string
  updateTime?: string
  /** 1 to 5 each, nothing before the part is scored. */
  qualityScore?: number
  responseSpeed?: number
  resourceful?: number
}

/** What a work order and its occurrences have in common. Their files are JSON text. */
interface WorkOrderContent {
  workOrderId: string
  /** 1 flash note, 2 question, 3 work order. */
  type: 1 | 2 | 3
  title: string
  /** HTML. */
  description: string
  startTime: string
  endTime: string
  /** 1 has a time limit, 2 has none. */
  hasLimit: 1 | 2
  /** 1 single, 2 repeating. */
  isRepetition: 1 | 2
  /** 2: progress needs a file. */
  isNeedVoucher: 1 | 2
  initiator: string
  attachment: string
  cooperativeFile: string
}

/** One occurrence of a work order. */
export interface WorkOrderDetail extends WorkOrderContent {
  workOrderDetailId: string
  status: WorkOrderStatus
  /** 2: is a key item. */
  isEmphasis: 1 | 2
  initiatorNickName: string
  initiatorAvatar: string
  /** How often the period has been changed. */
  cycleUpdateNum: number
  /** It concerns the user no longer: they read it, and no more. */
  readOnly?: boolean
  workOrderDetailPrincipalVos: WorkOrderPrincipal[]
  /** In lists, which hold only the first 50 principals and the user. */
  principalCount?: number
}

/** How a work order repeats. What its kind of repetition does not use is empty. */
export interface Repetition {
  /** 1 daily, 2 weekly, 3 monthly. */
  timeType: 1 | 2 | 3
  /** "08:00" */
  repetitionStartTime: string
  repetitionEndTime: string
  /** 1 Monday to 7 Sunday. */
  repetitionStartWeekday: number | ''
  repetitionEndWeekday: number | ''
  /** 1 to 30; 32 is the last day of the month. */
  repetitionStartDate: number | ''
  repetitionEndDate: number | ''
}

/** The work order with its repetition, as its form edits it. */
export interface WorkOrder extends WorkOrderContent, Repetition {
  status: number
  /** The `userId` of each principal, joined by ",". */
  principal: string
  /** Of principals whom the user does not find in the organisation, by `userId`: friends, and who has left. */
  names: Record<string, string>
  /** Days without an occurrence, 1 to 7, joined by ",". */
  skipDayOfWeek: string
  carbonList: { carbon: string }[]
  workOrderStatisticsVos: { workOrderDetailId: string; startTime: string; endTime: string }[]
}

export interface ScheduleRecord {
  createBy: string
  schedule: number
  remark: string
  /** JSON text of the attached files. */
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
