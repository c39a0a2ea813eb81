/** A time of a shift at which the user has to clock in or out. */
export interface ShiftPoint {
  id?: string
  /** Set if the user has clocked in or out. */
  recordId?: string
  /** 1 start, 2 end of work. */
  type?: number
  attendanceType?: number
  /** "HH:mm" */
  workDate: string
  /** The date and time of `workDate`. Times after midnight have the next day. */
  workDateAll?: string
  /** 1: the next time to clock in or out. */
  thisTime?: number
  late?: number
  upMiss?: number
  early?: number
  attendancePoint?: string
  attendanceTime?: string
  workedDate?: string
  /** 2 time off, 3 sick, 4 private, 5 annual leave. */
  leaveType?: number
  /** 1 normal, 2 late, 3 missing, 4 early, 5 too far away. */
  attendanceStatus?: number
  /** Status of the request for a missed clock-in or clock-out: 1 waiting, 2 passed, 3 rejected. */
  workflowStatus?: number
}

/** Position of the place for clocking in, in BD-09 degrees. */
export interface Machine {
  latitude: number
  longitude: number
}

export interface AnyDay {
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
  /** 0 nothing to show, 1 normal, 2 an exception. */
  status: number
  recordList?: ShiftPoint[]
}

/** Request of the old attendance pages to clock in or out. All values are texts. */
export interface ClockInVo {
  attendancePoint: string
  attendanceStatus: string
  attendanceTime: string
  attendanceType: string
  latitude: string
  longitude: string
  timePart: string
}
