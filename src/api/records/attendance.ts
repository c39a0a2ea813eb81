/** One on/off pair of a shift, as "HH:mm". */
export interface ShiftTimeVo {
  officeTime: string
  closingTime: string
  /** 1 to 3. */
  serialNumber: number
}

export interface ShiftVo {
  /** 1 fixed, 2 flexible, 3 free. */
  shiftType: 1 | 2 | 3
  noonBreakStime?: string
  noonBreakEtime?: string
  shiftTimeVos: ShiftTimeVo[]
}

/** The clock-in rule of a day. */
export interface ClockInRule {
  /** 1 work day, 2 rest day, 3 or absent: no shift. */
  shiftType?: 1 | 2 | 3
  shiftId?: string
  shiftVo?: ShiftVo
}

/** One clock-in or clock-out. */
export interface CheckinRecordDetailsHis {
  checkinRecordDetailsHisId: string
  checkinType: number
  commuteTimes: number
  checkinTime: string
  location: string
}

/** A clock point of a day; the last entry of its history counts. */
export interface CheckinRecordDetailsVo {
  checkinType: number
  commuteTimes: number
  checkinRecordDetailsHis: CheckinRecordDetailsHis[]
}

export interface CheckinRecord {
  shiftId?: string
  shiftVo?: ShiftVo
  checkinRecordDetailsVos: CheckinRecordDetailsVo[]
}

/** One day of a user's attendance. */
export interface PersonalAttendanceRecordVo {
  /** "YYYY-MM-DD". */
  date: string
  shiftType?: 1 | 2 | 3
  shiftVo?: ShiftVo
}

/** The rule that holds for a user, with how often a forgotten punch may be made up. */
export interface AttendanceRule {
  ruleId: string
}

export interface MakeupCard {
  workflowId: string
}

export interface LeaveBalance {
  userId: string
}

export interface LeaveRule {
  leaveType: number
}
