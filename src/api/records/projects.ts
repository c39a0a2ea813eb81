export interface Project {
  targetPlanId: string
  status: string
  /** JSON text of the attached files. */
  fileUrl?: string
}

/** One step of a project. */
export interface PlanDetail {
  schedule: number
  /** "1" not begun, "2" underway, "3" done. */
  status: string
}

export interface StatusCount {
  status: number
  total: number
}

export interface Target {
  targetPlanId: string
  status: number
}

export interface TargetProgress {
  targetPlanExecuteRecordId: string
  status: number
}
