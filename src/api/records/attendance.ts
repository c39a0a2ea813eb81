/** Times of day are "HH:mm", dates "YYYY-MM-DD". Positions are in GCJ-02 degrees. */

export interface OfficeHours {
  officeTime: string
  closingTime: string
}

/** Start and end of work. A shift has up to three such pairs a day. */
export interface ShiftTimeVo extends OfficeHours {
  shiftTimeId: string
  shiftId: string
  /** Number of this work period in the shift, from 1 to 3. */
  serialNumber: number
  /** How many minutes before the start people can clock in, and after the end clock out. 0: no limit. */
  earliestClockingTime?: number
  clockLastTime?: number
  /** Minutes that people can be late or early without having to confirm it. Their status is late or early anyway. */
  lateArrivalTime?: number
  earlyLeaveTime?: number
}

/** A time of a shift at which people have to clock in or out. */
export type ClockInEntry<Pair extends OfficeHours = ShiftTimeVo> = Pair & {
  /** 1 clock-in, 2 clock-out. */
  checkinType: 1 | 2
  time: string
  /** Date and time, or empty if one of them is unknown. */
  clockInTime: string
}

export type DayClock = ClockInEntry & {
  isWork: boolean
  /** The day on which the shift begins, also for times after midnight. */
  date: string
  /** Index of the day in the list passed to `shiftPairs`. */
  coordinateIndex: number
  /** Date and time, or empty without a noon break. */
  noonBreakStime: string
  noonBreakEtime: string
}

export type ShiftPair = [on: DayClock, off: DayClock]

export interface ShiftVo {
  /** 1 fixed, 2 flexible (people can still be late), 3 free (nobody is late). Leave hours are only calculated for 1. */
  shiftType: 1 | 2 | 3
  shiftName: string
  noonBreakStime?: string
  noonBreakEtime?: string
  /** Number of entries in `shiftTimeVos`. */
  commuteTimes: number
  shiftTimeVos: ShiftTimeVo[]
}

/** A place for clocking in. */
export interface PunchSetting {
  punchSettingId: string
  shiftId: string
  location: string
  latitude: number
  longitude: number
  /** Radius in metres. */
  distance: number
}

/** Limits for requests to add a missed clock-in or clock-out. */
export interface ReissueCardRule {
  ruleName: string
  /** Allowed requests per month. */
  quantityRequested: number
  /** How many days after the missed time a request is possible. */
  reissueCardTimeLimit: number
}

export interface CardRule extends Omit<ReissueCardRule, 'ruleName'> {
  reissueCardRuleId: string
  isMandatory: number
}

/** 1 work day, 2 rest day, 3 (or not set) no shift. */
export type DayType = 1 | 2 | 3

export interface ClockInRule {
  shiftType?: DayType
  shiftId?: string
  shiftVo?: ShiftVo
  punchSettings: PunchSetting[]
  reissueCardRule?: ReissueCardRule
}

/** A clock-in or clock-out. */
export interface CheckinState {
  checkinTime: string
  /** 1 normal, 2 late, 3 early leave. */
  checkinStatus: 1 | 2 | 3
  /** 2: outside of the places for clocking in. */
  locationStatus: 1 | 2
  /** 2: missed, and added after an approval. */
  cardPunchingMethod: 1 | 2
  location: string
  latitude: number
  longitude: number
  /** Stored path of the photo. */
  imageUrl?: string
}

export interface CheckinRecordDetailsHis extends CheckinState {
  checkinRecordDetailsHisId: string
  checkinType: 1 | 2
  commuteTimes: number
  /** How many minutes late or early. */
  lateArrivalTime?: number
  earlyLeaveTime?: number
  /** When the user should have clocked in or out. */
  punchingTimeRequirements?: string
}

/** The latest clock-in or clock-out for one time of a shift. */
export interface CheckinRecordDetailsVo extends CheckinState {
  checkinRecordId: string
  checkinRecordDetailsId: string
  /** Number of the work period in the shift, from 1 to 3. */
  commuteTimes: number
  /** 1 clock-in, 2 clock-out. */
  checkinType: 1 | 2
  /** Approval by which a missed clock-in or clock-out was added. */
  workflowId?: string
  workStatus?: number
  /** All clock-ins or clock-outs for this time, oldest first. */
  checkinRecordDetailsHis: CheckinRecordDetailsHis[]
}

export interface CheckinRecordVo {
  checkinRecordId: string
  shiftId?: string
  shiftVo?: ShiftVo
  checkinRecordDetailsVos: CheckinRecordDetailsVo[]
}

export interface Span {
  stime: string
  etime: string
  workflowId?: string
}

export interface LeaveSpan extends Span {
  leaveType?: number
}

interface OvertimeSpan extends Span {
  /** 1 time off, 2 pay. */
  exchangeMethod?: 1 | 2
}

/** Approved or pending request to add a missed clock-in or clock-out. */
export interface RequestedMakeupCard extends Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'> {
  workflowId: string
  /** The day on which the shift begins. */
  attendanceDate: string
}

export interface PersonalAttendanceRecordVo {
  date: string
  shiftType?: DayType
  shiftId?: string
  shiftVo?: ShiftVo
  checkinRecordVo?: CheckinRecordVo
  leaveInfoDetailVos: LeaveSpan[]
  outingRecordList: Span[]
  businessTripRecordList: Span[]
  overtimeRecordDetailVos: OvertimeSpan[]
  /** Start of overtime before the shift, and end of overtime after it. Includes overtime that waits for approval. */
  overtimeBegin?: string
  overtimeEnd?: string
  makeupCards?: RequestedMakeupCard[]
  hireDate?: string
  resignationDate?: string
}

/** Attendance in a period. Sums are only set for months. Durations are in minutes. */
export interface AttendanceStatistics {
  personalAttendanceRecordVos: PersonalAttendanceRecordVo[]
  attendanceDays?: number
  restDays?: number
  absenteeismCount?: number
  averageWorkMinutes?: number
  overtimeApplyDuration?: number
  actualOvertimeDuration?: number
  actualOvertimePayDuration?: number
  cardReplenishmentRequestCount?: number
  missingCardCount?: number
  lateCount?: number
  earlyLeaveCount?: number
  fieldWorkCount?: number
}

/** The user's position and address, and the shift of the nearest place for clocking in. */
export interface ClockInPosition {
  shiftId: string
  latitude: number
  longitude: number
  location: string
}

export type ClockInDetail = ClockInPosition &
  Pick<CheckinState, 'checkinTime' | 'checkinStatus' | 'locationStatus' | 'cardPunchingMethod' | 'imageUrl'> &
  Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'>

export interface FirstClockIn {
  attendanceDate: string
  shiftId: string
  userId: string
  shiftType: ShiftVo['shiftType']
  detailsEditBo: ClockInDetail
}

export type LaterClockIn = ClockInDetail &
  Pick<CheckinRecordDetailsVo, 'checkinRecordId' | 'checkinRecordDetailsId'>

/** The user's remaining leave by type, in minutes. Types without a limit have 0. */
export interface HolidayBalance {
  leaveOfAbsence: number
  annualLeave: number
  sickLeave: number
  marriageLeave: number
  bereavementLeave: number
  maternityLeave: number
  paternityLeave: number
  compensatoryLeave: number
}

export interface LeaveRule {
  leaveType: number
  /** 1: can't exceed the remaining leave. */
  isLimit: 0 | 1
  /** 1: requires a file as proof. */
  isProve: 0 | 1
}
