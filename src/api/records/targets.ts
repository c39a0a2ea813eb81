/** A numeric target, which can be divided into subtargets. */
export interface TargetPlanV2 {
  targetPlanId: string
  title: string
  /** The minimum. `sprintAmount` and `dareAmount` are more ambitious. */
  targetAmount: number
  targetAmountNote: string
  sprintAmount: number
  sprintAmountNote: string
  dareAmount: number
  dareAmountNote: string
  /** 1 RMB, 2 USD, 3 EUR, 4 JPY, 5 percent, 6 pieces. */
  amountUnit: number
  /** Share of the parent target's amount, in percent. */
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
  /** Files, as JSON text. */
  annex: string
  /** 1: divided into subtargets. */
  createSubtarget: 0 | 1
  /** 2: reported progress has to be checked. */
  isNeedCheck: 1 | 2
  /** 1 not begun, 2 underway, 3 reached, 4 exceeded, 5 missed, 6 cancelled. */
  status: number
  /** Direct subtargets. Not set in lists. */
  subTargetPlans?: TargetPlanV2[]
  /** Empty for the root. */
  parentId: string
  /** The root has its own id here. */
  rootId: string
  /** Ids of the ancestors from the root down, joined by ",". */
  parentIdPath: string
  /** How progress counts for the parent target: 1 by amount, 2 by a reported percentage, 3 not at all. */
  nodeType: 1 | 2 | 3 | ''
  /** Ids of the ancestors whose amount includes the progress made here, joined by ",". */
  countPath: string
  /** Ids of the ancestors whose percentage includes the progress made here. */
  ratioCountPath: string
  /** The percentage to reach, if `nodeType` is 2. */
  ratioTargetAmount: number | ''
  totalFinishAmount: number
  totalFinishRatioAmount: number
  /** Number of progress reports that the user has to check. */
  checkNum: number
}

/** A progress report: the amount achieved since the last one. */
export interface TargetExecuteRecord {
  targetPlanExecuteRecordId: string
  targetPlanId: string
  doneTargetAmout: number
  /** `doneTargetAmout` in percent of `targetAmount`, or empty if `targetAmount` is 0. */
  doneAmountProportion: number | ''
  /** The reported percentage. Only set if the target's `nodeType` is 2. */
  doneRatioTargetAmount: number | ''
  doneRatioTargetAmountProportion: number | ''
  targetAmount: number
  amountProportion: number
  headUserName: string
  checkUserId: string
  checkUserName: string
  /** Files, as JSON text. */
  voucher: string
  remark: string
  /** 1 waiting, 2 accepted, 3 rejected. */
  status: 1 | 2 | 3
  createTime: string
}
