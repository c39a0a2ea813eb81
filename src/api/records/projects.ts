/** Durations such as "3天4时5分6秒": from start to end, since the start, and until or since the end. */
export interface PlanTimes {
  distanceTime: string
  startTimeDuration: string
  endTimeDuration: string
}

export interface ProjectListRow extends PlanTimes {
  /** Same as `targetPlanId`. */
  id: string
  targetPlanId: string
  title: string
  status: number
  tabName: string
  /** 2: overdue. */
  isOverdue: 1 | 2
  startTime: string
  endTime: string
  principalCode: string
  principalName: string
  auditorCode: string
  auditorName: string
  createCode: string
  createName: string
  createBy: string
  /** The user's roles in the project, joined by ",": 1 manager, 2 auditor, 3 gets a copy, 4 creator. */
  userType: string
  /** Version of the project. Auditors' decisions on an older one are refused. */
  round: number
}

/** A step of a project, assigned to the user. */
export interface WaitForMeRow extends PlanTimes {
  /** Same as `targetPlanDetailId`. */
  id: string
  targetPlanId: string
  targetPlanDetailId: string
  title: string
  status: number
  basicGoalType: number
  tabName: string
  detailedPlan: string
  detailStartTime: string
  detailEndTime: string
  proTime: number
  weights: number
  schedule: number
  assignStaffCode: string
  assignStaffName: string
}

/** Totals of all progress reports. */
export interface PlanSums {
  income: number
  expenditure: number
  workingHours: number
  peopleNumber: number
}

/** A step of a project, assigned to one person. */
export interface ProjectSubPlan extends PlanTimes, PlanSums {
  targetPlanDetailId: string
  /** A `userId`. */
  assignStaff: string
  assignStaffName: string
  /** Files, as JSON text. */
  fileUrl: string
  /** Plain text. */
  detailedPlan: string
  advanceSpending: number
  advanceIncome: number
  /** Unit of `frequency`: 1 day, 2 week, 3 month, 4 quarter, 5 year. */
  unit: number | ''
  startTime: string
  endTime: string
  frequency: number
  weights: number
  schedule: number
  timePercent: number
  /** 2: overdue. */
  isOverdue: 1 | 2
  /** 1 not begun, 2 underway, 3 done. */
  status: 1 | 2 | 3
  /** 2: has a financial target. */
  basicGoalType: 1 | 2
  performanceTargets: number
  targetPerformance: number
  goalUnit: string
}

/** `userType`: 1 manager, 2 auditor, 3 gets a copy. */
export interface PlanUser {
  userType: 1 | 2 | 3
  userId: string
  userName: string
  userCode: string
  avatar: string
}

export interface ProjectPlan extends PlanTimes, PlanSums {
  targetPlanId: string
  title: string
  targetType: string
  tabName: string
  /** 0: `detailedPlan` is HTML, otherwise JSON text of a spreadsheet. */
  ctype: number
  detailedPlan: string
  startTime: string
  endTime: string
  status: number
  isOverdue: 1 | 2
  schedule: number
  timePercent: number
  /** 2: has a financial target. */
  basicGoalType: 1 | 2
  basicGoal: number
  guaranteedTarget: number
  sprintTarget: number
  goalStatement: string
  /** "1" yuan, "2" US dollars, "3" euros, "4" yen. */
  goalUnit: string
  targetPerformance: number
  surplus: number
  qualityScore: number
  speedScore: number
  score: number
  createByName: string
  createTime: string
  userCode: string
  userAvatar: string
  /** Files, as JSON text. */
  fileUrl: string
  targetPlanDetailInfoVos: ProjectSubPlan[]
  targetPlanUserInfoVos: PlanUser[]
}

/** A progress report on a step of a project. */
export interface SubPlanProgress {
  createTime: string
  createName: string
  schedule: number
  /** 1 not begun, 2 underway, 3 done. */
  status: number
  detail: string
  /** Files, as JSON text. */
  fileUrl?: string
  detailBillHis: PlanBill[]
}

export interface PlanBill {
  planDetailBillHisId?: string
  income: number | string
  expenditure: number | string
  incomeDescribe: string
  expenditureDescribe: string
  workingHours: number | string
  peopleNumber: number | string
  employmentDescribe: string
  post: string
  materials: string
}
