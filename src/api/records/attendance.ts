/** Times of day are "HH:mm", dates "YYYY-MM-DD", places in GCJ-02 degrees. */

export interface OfficeHours {
  officeTime: string
  closingTime: string
}

/** One on/off pair of a shift. */
export interface ShiftTimeVo extends OfficeHours {
  shiftTimeId: string
  shiftId: string
  /** 1 to 3. */
  serialNumber: number
  /** Minutes before the start and after the end in which clocking counts; 0 sets no bound. */
  earliestClockingTime?: number
  clockLastTime?: number
  /** Minutes that are forgiven. */
  lateArrivalTime?: number
  earlyLeaveTime?: number
}

/** One moment of a shift at which people clock in or out. */
export type ClockInEntry<Pair extends OfficeHours = ShiftTimeVo> = Pair & {
  /** 1 on duty, 2 off duty. */
  checkinType: 1 | 2
  /** Time of day. */
  time: string
  /** The date and time; empty without a time or a day. */
  clockInTime: string
}

/** A clock point that knows its day. */
export type DayClock = ClockInEntry & {
  isWork: boolean
  /** The day that the shift belongs to, also for a point after midnight. */
  date: string
  /** The place of the day in the list of days. */
  coordinateIndex: number
  /** Date and time; empty without a noon break. */
  noonBreakStime: string
  noonBreakEtime: string
}

export type ShiftPair = [on: DayClock, off: DayClock]

export interface ShiftVo {
  /** 1 fixed, 2 flexible, 3 free. */
  shiftType: 1 | 2 | 3
  shiftName: string
  noonBreakStime?: string
  noonBreakEtime?: string
  /** How many on/off pairs a day has. */
  commuteTimes: number
  shiftTimeVos: ShiftTimeVo[]
}

/** A place where clocking counts. */
export interface PunchSetting {
  punchSettingId: string
  shiftId: string
  location: string
  latitude: number
  longitude: number
  /** Metres. */
  distance: number
}

/** How often and how late a missed clock-in can be made up. */
export interface ReissueCardRule {
  ruleName: string
  /** At most so many a month. */
  quantityRequested: number
  /** At most so many days back. */
  reissueCardTimeLimit: number
}

export interface CardRule extends Omit<ReissueCardRule, 'ruleName'> {
  reissueCardRuleId: string
  isMandatory: number
}

/** 1 work day, 2 rest day. Days without a shift have none. */
export type DayType = 1 | 2 | 3

/** The rule of a day. */
export interface ClockInRule {
  shiftType?: DayType
  shiftId?: string
  shiftVo?: ShiftVo
  punchSettings: PunchSetting[]
  reissueCardRule?: ReissueCardRule
}

/** One clock-in or clock-out. */
export interface CheckinState {
  checkinTime: string
  /** 1 normal, 2 late, 3 early leave. */
  checkinStatus: 1 | 2 | 3
  /** 2: outside the places where clocking counts. */
  locationStatus: 1 | 2
  /** 2: made up through an approval. */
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
  /** Minutes late or early. */
  lateArrivalTime?: number
  earlyLeaveTime?: number
  /** The moment that was to be met. */
  punchingTimeRequirements?: string
}

/** A clock point of a day with its latest state. */
export interface CheckinRecordDetailsVo extends CheckinState {
  checkinRecordId: string
  checkinRecordDetailsId: string
  /** The on/off pair, 1 to 3. */
  commuteTimes: number
  /** 1 on duty, 2 off duty. */
  checkinType: 1 | 2
  /** The approval that made it up. */
  workflowId?: string
  workStatus?: number
  /** The oldest first. */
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

/** A makeup card that waits for a decision or has passed. */
export interface AskedCard extends Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'> {
  workflowId: string
  /** The day of the shift. */
  attendanceDate: string
}

/** One day of a user's attendance. */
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
  /** From when on overtime goes before the shift, and until when after it, also such as still waits for a decision. */
  overtimeBegin?: string
  overtimeEnd?: string
  makeupCards?: AskedCard[]
  hireDate?: string
  resignationDate?: string
}

/** The days of a period; the sums are those of a month, durations in minutes. */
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

/** Where someone clocks: the place that was nearest, the position and its address. */
export interface ClockInPosition {
  shiftId: string
  latitude: number
  longitude: number
  location: string
}

/** A clock as the app sends it. */
export type ClockInDetail = ClockInPosition &
  Pick<CheckinState, 'checkinTime' | 'checkinStatus' | 'locationStatus' | 'cardPunchingMethod' | 'imageUrl'> &
  Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'>

/** The first clock of a day. */
export interface FirstClockIn {
  attendanceDate: string
  shiftId: string
  userId: string
  shiftType: ShiftVo['shiftType']
  detailsEditBo: ClockInDetail
}

/** Any further one. */
export type LaterClockIn = ClockInDetail &
  Pick<CheckinRecordDetailsVo, 'checkinRecordId' | 'checkinRecordDetailsId'>

/** What is left of each kind of leave, in minutes. */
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
  /** 1: may not exceed the balance. */
  isLimit: 0 | 1
  /** 1: needs a proof. */
  isProve: 0 | 1
}
