/** What lists and details say about a project's time, as ready texts. */
interface PlanTimes {
  distanceTime: string
  startTimeDuration: string
  endTimeDuration: string
}

export interface ProjectListRow extends PlanTimes {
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
  /** The user's roles in the project, joined by ",". */
  userType: string
}

/** A step of a project that waits for the user. */
export interface WaitForMeRow extends PlanTimes {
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

/** A step of a project, done by one person. */
export interface ProjectSubPlan {
  targetPlanDetailId?: string
  /** The `userId`. */
  assignStaff: string
  assignStaffName?: string
  /** JSON text of the attached files. */
  fileUrl: string
  detailedPlan: string
  advanceSpending: number
  advanceIncome: number
  /** 1 day, 2 week, 3 month, 4 quarter, 5 year. */
  unit: number | ''
  startTime: string
  endTime: string
  frequency: number
  weights: number
  schedule?: number
  timePercent?: number
}

/** 1 in charge, 2 reviews, 3 gets a copy. */
export interface PlanUser {
  userType: 1 | 2 | 3
  userId: string
  userName?: string
  userCode?: string
}

export interface ProjectPlan extends PlanTimes {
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
  goalUnit: string
  income: number
  expenditure: number
  surplus: number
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
  income: number
  expenditure: number
  incomeDescribe: string
  expenditureDescribe: string
  workingHours: string
  peopleNumber: string
  employmentDescribe: string
  post: string
  materials: string
}
