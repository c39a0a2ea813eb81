/** A number to reach, broken down into targets of others. Amounts are decimal texts as typed. */
export interface TargetPlanV2 {
  targetPlanId: string
  title: string
  /** What must be reached, what should be, and what would be great. */
  targetAmount: string
  targetAmountNote: string
  sprintAmount: string
  sprintAmountNote: string
  dareAmount: string
  dareAmountNote: string
  /** 1 RMB, 2 USD, 3 EUR, 4 JPY, 5 percent, 6 pieces. */
  amountUnit: number
  /** Its share in the target above, in percent. */
  amountProportion: number | string
  headUserId: string
  headUserName: string
  headUserCode?: string
  createUserId?: string
  createBy?: string
  startTime: string
  endTime: string
  /** HTML. */
  content: string
  /** JSON text of the attached files. */
  annex?: string
  /** 1: is broken down. */
  createSubtarget: 0 | 1
  /** 2: progress needs a check. */
  isNeedCheck: 1 | 2
  /** 1 not begun, 2 underway, 3 reached, 4 exceeded, 5 missed, 6 cancelled. */
  status: number
  subTargetPlans: TargetPlanV2[]
  parentId: string
  rootId: string
  /** Ids from the root down, joined by ",". */
  parentIdPath: string
  nodeType: number | ''
  countPath: string
  ratioCountPath: string
  ratioTargetAmount: string
  totalFinishAmount: number
  totalFinishRatioAmount: number
  checkNum?: number
}

/** Progress that someone reported on a target. */
export interface TargetExecuteRecord {
  targetPlanExecuteRecordId: string
  targetPlanId: string
  title: string
  doneTargetAmout: string
  doneAmountProportion: number
  doneRatioTargetAmount: string
  doneRatioTargetAmountProportion: number | ''
  targetAmount: string
  amountProportion: number | string
  headUserName: string
  checkUserId: string
  checkUserName: string
  /** JSON text of the attached files. */
  voucher: string
  remark: string
  /** 1 to be checked, 2 passed, 3 rejected. */
  status: 1 | 2 | 3
  createTime: string
}
