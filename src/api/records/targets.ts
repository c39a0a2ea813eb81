/** A number to reach, broken down into targets of others. */
export interface TargetPlanV2 {
  targetPlanId: string
  title: string
  /** What must be reached, what should be, and what would be great. */
  targetAmount: number
  targetAmountNote: string
  sprintAmount: number
  sprintAmountNote: string
  dareAmount: number
  dareAmountNote: string
  /** 1 RMB, 2 USD, 3 EUR, 4 JPY, 5 percent, 6 pieces. */
  amountUnit: number
  /** Its share in the target above, in percent. */
  amountProportion: number
  headUserId: string
  headUserName: string
  headUserCode: string
  createUserId: string
  createBy: string
  startTime: string
  endTime: string
  /** HTML. */
  content: string
  /** JSON text of the attached files. */
  annex: string
  /** 1: is broken down. */
  createSubtarget: 0 | 1
  /** 2: progress needs a check. */
  isNeedCheck: 1 | 2
  /** 1 not begun, 2 underway, 3 reached, 4 exceeded, 5 missed, 6 cancelled. */
  status: number
  /** The next level, where one target is asked for. */
  subTargetPlans?: TargetPlanV2[]
  /** Empty for the root of a tree. */
  parentId: string
  /** The root has its own id there. */
  rootId: string
  /** Ids from the root down, joined by ",". */
  parentIdPath: string
  /**
   * What its progress is to the target above: 1 counts there, 2 counts there as the percentage that it reports beside
   * the amount, 3 does not count.
   */
  nodeType: 1 | 2 | 3 | ''
  /** The targets above in whose amount its own counts, joined by ",". */
  countPath: string
  /** Those in whose percentage its own counts. */
  ratioCountPath: string
  /** The percentage that is to be reached, for `nodeType` 2. */
  ratioTargetAmount: number | ''
  totalFinishAmount: number
  totalFinishRatioAmount: number
  /** Progress that the viewer has to check. */
  checkNum: number
}

/** Progress that someone reported on a target: what was done since the last time. */
export interface TargetExecuteRecord {
  targetPlanExecuteRecordId: string
  targetPlanId: string
  doneTargetAmout: number
  /** Of the target's amount, in percent; empty where that is 0. */
  doneAmountProportion: number | ''
  /** In percent; for targets that count above as a percentage. */
  doneRatioTargetAmount: number | ''
  doneRatioTargetAmountProportion: number | ''
  targetAmount: number
  amountProportion: number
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
