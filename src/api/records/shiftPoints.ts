/** One time of a shift at which the user clocks in or out. */
export interface ShiftPoint {
  id?: string
  /** Set once the user has clocked. */
  recordId?: string
  /** 1 comes to work, 2 leaves. */
  type?: number
  attendanceType?: number
  /** "HH:mm" */
  workDate: string
  /** `workDate` with its day: tomorrow's for a time after midnight. */
  workDateAll?: string
  /** 1 marks the one to clock next. */
  thisTime?: number
  late?: number
  upMiss?: number
  early?: number
  attendancePoint?: string
  attendanceTime?: string
  workedDate?: string
  /** 2 time off, 3 sick, 4 private, 5 annual leave. */
  leaveType?: number
  /** 1 normal, 2 late, 3 missing, 4 early, 5 outside of the range. */
  attendanceStatus?: number
  /** Of the makeup card: 1 waits, 2 passed, 3 rejected. */
  workflowStatus?: number
}

/** Degrees in BD-09. */
export interface Machine {
  latitude: number
  longitude: number
}

export interface AnyDay {
  /** The date of the shift. */
  workDay?: string
  attendance?: ShiftPoint[]
  machine?: Machine
  recordList?: ShiftPoint[]
}

export interface DaySummary {
  day: number
  /** "一" to "六", "日". */
  week: string
  workDate: string
  /** 0 has no dot, 1 is well. */
  status: number
  recordList?: ShiftPoint[]
}

/** A clock as the earlier pages send it; all of it is text. */
export interface ClockInVo {
  attendancePoint: string
  attendanceStatus: string
  attendanceTime: string
  attendanceType: string
  latitude: string
  longitude: string
  timePart: string
}
