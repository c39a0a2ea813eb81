/** What lists and details say about a plan's time: ready texts such as "3天4时5分6秒". */
export interface PlanTimes {
  distanceTime: string
  startTimeDuration: string
  /** Time left, or how long it is overdue. */
  endTimeDuration: string
}

export interface ProjectListRow extends PlanTimes {
  /** The same as `targetPlanId`. */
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
  /** The user's roles in the project, joined by ",": those of `PlanUser`, and 4 for its creator. */
  userType: string
  /** Goes back to the server with a decision: it counts for what the reviewer has read. */
  round: number
}

/** A step of a project that waits for the user. */
export interface WaitForMeRow extends PlanTimes {
  /** The same as `targetPlanDetailId`. */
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

/** What the bills of the reports on a step or a project add up to. */
export interface PlanSums {
  income: number
  expenditure: number
  workingHours: number
  peopleNumber: number
}

/** A step of a project, done by one person. */
export interface ProjectSubPlan extends PlanTimes, PlanSums {
  targetPlanDetailId: string
  /** The `userId`. */
  assignStaff: string
  assignStaffName: string
  /** JSON text of the attached files. */
  fileUrl: string
  /** Plain text. */
  detailedPlan: string
  advanceSpending: number
  advanceIncome: number
  /** 1 day, 2 week, 3 month, 4 quarter, 5 year. */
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
  /** 2: has an amount of money to reach. */
  basicGoalType: 1 | 2
  performanceTargets: number
  targetPerformance: number
  goalUnit: string
}

/** 1 in charge, 2 reviews, 3 gets a copy. */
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
  /** 0: `detailedPlan` is HTML, else the JSON text of a sheet. */
  ctype: number
  detailedPlan: string
  startTime: string
  endTime: string
  status: number
  isOverdue: 1 | 2
  schedule: number
  timePercent: number
  /** 2: has an amount of money to reach. */
  basicGoalType: 1 | 2
  basicGoal: number
  guaranteedTarget: number
  sprintTarget: number
  goalStatement: string
  /** "1" yuan, "2" US dollars, "3" euros, "4" yen. */
  goalUnit: string
  targetPerformance: number
  surplus: number
  /** Out of 5, once it was reviewed. */
  qualityScore: number
  speedScore: number
  score: number
  createByName: string
  createTime: string
  userCode: string
  userAvatar: string
  /** JSON text of the attached files. */
  fileUrl: string
  targetPlanDetailInfoVos: ProjectSubPlan[]
  targetPlanUserInfoVos: PlanUser[]
}

/** One report on a step. */
export interface SubPlanProgress {
  createTime: string
  createName: string
  schedule: number
  /** 1 not begun, 2 underway, 3 done. */
  status: number
  detail: string
  /** JSON text of the attached files. */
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
