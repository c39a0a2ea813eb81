import type {
  RequestedMakeupCard,
  AttendanceStatistics,
  CardRule,
  CheckinRecordVo,
  ClockInRule,
  FirstClockIn,
  HolidayBalance,
  LaterClockIn,
  LeaveRule,
  PersonalAttendanceRecordVo,
} from './records/attendance'
import type { Id, Page } from './records/common'
import { get, path, post } from './request'

/** The user's shift on a day, the places for clocking in, and the limits for adding missed clock-ins. */
export const getClockInRule = (date: string) =>
  get<ClockInRule>(path('/attendanceNew/checkinRecord/getComprehensiveRule', date))
export const getClockInLog = (query: { attendanceDate: string; userId: Id }) =>
  get<CheckinRecordVo[]>('/attendanceNew/checkinRecord/queryList', query)
export const addClockIn = (punch: FirstClockIn) =>
  post('/attendanceNew/checkinRecord/addCheckinRecord', punch)
export const editClockIn = (punch: LaterClockIn) =>
  post('/attendanceNew/checkinRecord/addOrupdSinglePunchRecord', punch)

export const getPersonalAttendanceRecord = (query: {
  STime: string
  etiem: string
  timeType: 2
  userId: Id
}) => get<PersonalAttendanceRecordVo[]>('/attendanceNew/checkinRecord/getPersonalAttendanceRecord', query)
export const personalAttendanceStatistics = (
  query: { userId: Id } & (
    | { timeType: 1; date: string }
    | { timeType: 2; STime: string; etiem: string }
    | { timeType: 3; month: string }
  ),
) => get<AttendanceStatistics>('/attendanceNew/checkinRecord/personalAttendanceStatistics', query)

export const getCardRule = (userId: Id) =>
  get<CardRule | null>(path('/attendanceNew/rule/findByUserId', userId))
/** Approved and pending requests to add missed clock-ins and clock-outs, by month ("YYYY-MM"). */
export const cardReplacement = (query: { month: string; userId: Id }) =>
  get<RequestedMakeupCard[]>('/attendanceNew/rule/attendanceRecordManager', query)

export const getHolidayDalance = (query: { userId: Id; year: string; pageNum: number; pageSize: number }) =>
  get<{ data: Page<HolidayBalance> }>('/attendanceNew/adLeaveRule/getEmployeeReservedLeave', query)
export const getLeaveRule = (query: {
  companyCode: string
  leaveType: Id
  pageNum: number
  pageSize: number
}) => get<LeaveRule[]>('/attendanceNew/adLeaveRule/list', query)
