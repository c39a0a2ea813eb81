import type { MakeupCardRecord } from '../../src/api/records/approvals'
import type {
  RequestedMakeupCard,
  AttendanceStatistics,
  CheckinRecordDetailsHis,
  CheckinRecordDetailsVo,
  CheckinRecordVo,
  ClockInDetail,
  ClockInEntry,
  ClockInRule,
  HolidayBalance,
  PersonalAttendanceRecordVo,
  PunchSetting,
} from '../../src/api/records/attendance'
import { formatDate, timeToDate } from '../../src/app/formatting/dates'
import { toCheckinStatus, toShiftKind, clockTimeProblem } from '../../src/features/attendance/rules/clocking'
import { addDays, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import {
  clockPoints,
  dayPoints,
  overtimeBegin,
  overtimeEnd,
  currentShiftDate,
} from '../../src/features/attendance/rules/points'
import { nearestPlace } from '../../src/features/attendance/rules/range'
import { getDaysInMonth } from '../../src/features/attendance/rules/status'
import { Refused } from '../http/responses'
import { approvalRecords, listBuiltIns, type Approval, type DateRange } from '../approvals/approvalRecords'
import type { Base } from '../base'
import type { People } from '../people'
import { newId, Records, type Stored } from '../storage/records'
import { defineDomain } from '../services'
import { annualLeaveMinutes, makeupRule, shifts, type ShiftId } from './rules'
import { monthSums } from './monthSums'

/** When a person clocked in and out in the shift of a day. */
interface ClockedDay {
  day: string
  shiftId: string
  details: Omit<CheckinRecordDetailsVo, 'checkinRecordId'>[]
}

interface WorkPlan {
  shiftId: ShiftId
  hireDate: string
}

type ClockInPlace = Pick<PunchSetting, 'location' | 'latitude' | 'longitude' | 'distance'>

/** A clock-in or clock-out, as sent by the phone. The server adds the time and the status. */
export type Punch = Pick<
  ClockInDetail,
  'checkinType' | 'commuteTimes' | 'latitude' | 'longitude' | 'location' | 'imageUrl'
>

/** Returns the days of a period, 366 at most. */
function datesOf({ from, to }: DateRange) {
  const dates: string[] = []
  const day = timeToDate(from)!
  for (; dates.length < 366; day.setDate(day.getDate() + 1)) {
    const date = formatDate(day, 'YYYY-MM-DD')
    if (date > to) break
    dates.push(date)
  }
  return dates
}

const includesDay = (date: string, { stime, etime }: { stime: string; etime: string }) =>
  stime.slice(0, 10) <= date && date <= etime.slice(0, 10)

/** A stored clock-in or clock-out. There may be several for the same due time. */
export type ClockedState = Omit<CheckinRecordDetailsHis, 'checkinRecordDetailsHisId'>

type PointKey = Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'>

/** Returns a check that finds the due time of a clock-in, clock-out or makeup card (a request to correct one). */
export const matchesPoint =
  ({ checkinType, commuteTimes }: PointKey) =>
  (point: ClockInEntry) =>
    point.checkinType === checkinType && point.serialNumber === commuteTimes

/** Returns a day without clock-ins and approvals. Rest days have the shift's times too, so that people can clock in. */
export const scheduledDay = (shiftId: ShiftId, date: string) =>
  ({
    date,
    shiftType: timeToDate(date)!.getDay() % 6 ? 1 : 2,
    shiftId,
    shiftVo: shifts[shiftId],
    leaveInfoDetailVos: [],
    outingRecordList: [],
    businessTripRecordList: [],
    overtimeRecordDetailVos: [],
  }) satisfies PersonalAttendanceRecordVo

/** Shifts, clock-ins and absences. Absences and overtime are only stored in the approvals. */
export class Attendance {
  readonly plans
  readonly places
  private readonly clockedDays
  private readonly approvals

  constructor(private readonly services: Base & { people: People }) {
    const { db } = services
    this.clockedDays = new Records<ClockedDay>(db, 'clocked-day', { fields: ['day'] })
    this.plans = new Records<WorkPlan>(db, 'work-plan')
    this.places = new Records<ClockInPlace>(db, 'clock-in-place')
    this.approvals = approvalRecords(services)
  }

  /** By default, people work in the day shift, from the day on which their account was created. */
  planOf = (userId: string): WorkPlan =>
    this.plans.find({ ownerId: userId }) ?? {
      shiftId: 'day',
      hireDate: formatDate(this.services.people.accounts.get(userId)?.createdAt, 'YYYY-MM-DD'),
    }

  ruleOn(userId: string, date: string): ClockInRule {
    const { companyId } = this.services.people.accounts.get(userId)!
    const { shiftId } = this.planOf(userId)
    const { shiftType, shiftVo } = scheduledDay(shiftId, date)
    return {
      shiftType,
      shiftId,
      shiftVo,
      punchSettings: this.places
        .list({ companyId, isOldestFirst: true })
        .map(({ id, location, latitude, longitude, distance }) => ({
          punchSettingId: id,
          shiftId,
          location,
          latitude,
          longitude,
          distance,
        })),
      reissueCardRule: makeupRule,
    }
  }

  /** Returns the day on which the current shift began, which may be yesterday. */
  shiftDateOf(userId: string, time = this.services.now()) {
    const [yesterday, today] = this.days(
      userId,
      { from: addDays(time, -1), to: addDays(time, 0) },
      { waiting: false },
    )
    return currentShiftDate(time, yesterday, today)
  }

  /**
   * Whether anybody in the company has clocked in during the last 30 days. Searches by time of creation, which is
   * indexed by company, unlike the day: 2,000 people took 20 seconds.
   */
  isUsedIn = (companyId: string) =>
    !!this.clockedDays.find({
      companyId,
      where: { createdAt: { from: toTimestamp(addDays(this.services.now(), -30)) } },
    })

  clocksOn = (userId: string, date: string) => this.clocksIn(userId, { from: date, to: date }).get(date)

  /** Returns when the user clocked in and out, by the day of the shift. */
  private clocksIn(ownerId: string, { from, to }: DateRange) {
    const records = this.clockedDays.list({ ownerId, where: { day: { from, to } } })
    return new Map(
      records.map(({ id, day, shiftId, details }): [string, CheckinRecordVo] => [
        day,
        {
          checkinRecordId: id,
          shiftId,
          shiftVo: shifts[shiftId as ShiftId],
          checkinRecordDetailsVos: details.map(detail => ({ ...detail, checkinRecordId: id })),
        },
      ]),
    )
  }

  /** Returns a day with its clock-ins, and with approved absences and overtime. */
  day = (userId: string, date: string) => this.days(userId, { from: date, to: date }, { waiting: false })[0]

  /** Returns days with clock-ins, absences and overtime. `waiting` includes undecided requests. */
  days(userId: string, period: DateRange, { waiting }: { waiting: boolean }): PersonalAttendanceRecordVo[] {
    // Overtime before a shift may be stored for the day before, and overtime after it for the next day.
    const periodAround = { from: addDays(period.from, -1), to: addDays(period.to, 1) }
    const requested = listBuiltIns(this.approvals, userId, { ...periodAround, waiting: true })
    const approvals = waiting ? requested : requested.filter(({ status }) => status === 2)
    const overtime = requested.flatMap(({ AdOvertimeRecord }) => AdOvertimeRecord?.details ?? [])
    const clocks = this.clocksIn(userId, period)
    const { shiftId, hireDate } = this.planOf(userId)
    return datesOf(period).map(date => {
      const [before, next] = [-1, 1].map(days => addDays(date, days))
      const nearbyOvertime = overtime.filter(
        ({ overtimeDate }) => before <= overtimeDate && overtimeDate <= next,
      )
      /** Periods of this day, with the ids of their approvals. */
      const periodsOf = (spansOf: (approval: Approval) => { stime: string; etime: string }[] | undefined) =>
        approvals.flatMap(approval =>
          (spansOf(approval) ?? []).map(({ stime, etime }) => ({ stime, etime, workflowId: approval.id })),
        )
      const ifOnThisDay = (record?: { stime: string; etime: string }) =>
        record && includesDay(date, record) ? [record] : []
      return {
        ...scheduledDay(shiftId, date),
        hireDate,
        checkinRecordVo: clocks.get(date),
        leaveInfoDetailVos: approvals.flatMap(({ id: workflowId, AdLeaveInfo: leave }) =>
          // Only leaves in fixed shifts have `details`.
          (leave?.details?.length
            ? leave.details.filter(day => day.leaveDate === date)
            : ifOnThisDay(leave)
          ).map(({ stime, etime }) => ({ stime, etime, workflowId, leaveType: leave!.leaveType })),
        ),
        outingRecordList: periodsOf(({ AdOutingRecord }) => ifOnThisDay(AdOutingRecord)),
        businessTripRecordList: periodsOf(({ AdBusinessTripRecord }) => ifOnThisDay(AdBusinessTripRecord)),
        overtimeRecordDetailVos: approvals.flatMap(({ id: workflowId, AdOvertimeRecord: overtime }) =>
          (overtime?.details ?? [])
            .filter(day => day.overtimeDate === date)
            .map(({ stime, etime }) => ({
              stime,
              etime,
              workflowId,
              exchangeMethod: overtime!.exchangeMethod,
            })),
        ),
        overtimeBegin: overtimeBegin(shifts[shiftId], date, nearbyOvertime),
        overtimeEnd: overtimeEnd(shifts[shiftId], date, nearbyOvertime),
        makeupCards: requested.flatMap(({ id: workflowId, AdMakeupCardRecord: card }) =>
          card?.attendanceDate === date ? { ...card, workflowId } : [],
        ),
      }
    })
  }

  /** Returns the makeup cards (correction requests) of a month ("YYYY-MM"), also undecided ones. */
  makeupCardsOfMonth = (userId: string, month: string): RequestedMakeupCard[] =>
    listBuiltIns(this.approvals, userId, {
      from: `${month}-01`,
      to: `${month}-31`,
      waiting: true,
      builtIn: 'AdMakeupCardRecord',
    }).map(({ id, AdMakeupCardRecord }) => ({ ...AdMakeupCardRecord!, workflowId: id }))

  /** Latest first, including rejected requests. */
  makeupCardsOfDay = (ownerId: string, date: string) =>
    this.approvals.list({
      ownerId,
      where: { builtIn: 'AdMakeupCardRecord', firstDay: date, status: [1, 2, 3] },
    })

  /**
   * Returns how many minutes of leave are left. Undecided requests are subtracted too, or minutes could be taken
   * twice. Annual leave counts for the year in which it begins.
   */
  balance(userId: string, year = formatDate(this.services.now(), 'YYYY')): HolidayBalance {
    const allDays = { from: '0000', to: '9999' }
    const leaves = listBuiltIns(this.approvals, userId, { ...allDays, waiting: true, builtIn: 'AdLeaveInfo' })
    const taken = (leaveType: number, since = '') =>
      leaves
        .filter(
          ({ AdLeaveInfo, firstDay }) => AdLeaveInfo!.leaveType === leaveType && firstDay!.startsWith(since),
        )
        .reduce((sum, { AdLeaveInfo }) => sum + AdLeaveInfo!.duration, 0)
    const earned = listBuiltIns(this.approvals, userId, {
      ...allDays,
      waiting: false,
      builtIn: 'AdOvertimeRecord',
    })
      .filter(({ AdOvertimeRecord }) => AdOvertimeRecord!.exchangeMethod === 1)
      .reduce((sum, { AdOvertimeRecord }) => sum + AdOvertimeRecord!.duration, 0)
    return {
      leaveOfAbsence: 0,
      annualLeave: annualLeaveMinutes - taken(2, year),
      sickLeave: 0,
      marriageLeave: 0,
      bereavementLeave: 0,
      maternityLeave: 0,
      paternityLeave: 0,
      compensatoryLeave: earned - taken(8),
    }
  }

  month(userId: string, month: string): AttendanceStatistics {
    const period = { from: addDays(`${month}-01`, -1), to: getDaysInMonth(month).at(-1)!.dayStr }
    const [before, ...days] = this.days(userId, period, { waiting: false })
    return {
      personalAttendanceRecordVos: days,
      ...monthSums(days, before, this.services.now()),
      cardReplenishmentRequestCount: this.makeupCardsOfMonth(userId, month).length,
    }
  }

  /** Clocks in or out for the current shift, or one that has just ended: the phone may still show it. */
  clock(userId: string, date: string, { checkinType, commuteTimes, ...punch }: Punch) {
    const now = this.services.now()
    if (![now, now - 10 * minute].some(time => this.shiftDateOf(userId, time) === date))
      throw new Refused('打卡日期已过，请刷新后重试')
    const day = this.day(userId, date)
    const point = dayPoints(day).find(matchesPoint({ checkinType, commuteTimes }))
    if (!point) throw new Refused('班次已有变化，请刷新后重试')
    const problem = clockTimeProblem(point, toShiftKind(day), now)
    if (problem) throw new Refused(problem)
    const state: ClockedState = {
      ...punch,
      ...toCheckinStatus(point, toShiftKind(day), now),
      checkinType,
      commuteTimes,
      checkinTime: formatDate(now),
      locationStatus: nearestPlace(this.ruleOn(userId, date).punchSettings, punch).metresOutside ? 2 : 1,
      cardPunchingMethod: 1,
      punchingTimeRequirements: point.clockInTime,
    }
    this.storeClocks(userId, date, [state])
    return state
  }

  /** Returns the day of an attendance record, which has to be the user's own. */
  dayOf(userId: string, checkinRecordId: string) {
    const record = this.clockedDays.get(checkinRecordId)
    if (record?.createId !== userId) throw new Refused('打卡记录不存在，请刷新后重试')
    return record.day
  }

  /** Stores the clock-in or clock-out of an approved makeup card (correction request). */
  applyMakeupCard({ createId, id: workflowId }: Stored<Approval>, card: MakeupCardRecord) {
    const { attendanceDate: date, makeupCardTime, checkinType, commuteTimes } = card
    const state = {
      checkinType,
      commuteTimes,
      checkinTime: formatDate(makeupCardTime),
      checkinStatus: 1,
      locationStatus: 1,
      cardPunchingMethod: 2,
      location: '',
      latitude: 0,
      longitude: 0,
      punchingTimeRequirements: clockPoints(shifts[this.planOf(createId).shiftId], date).find(
        matchesPoint(card),
      )?.clockInTime,
    } as const
    this.storeClocks(createId, date, [state], { workflowId, workStatus: 2 })
  }

  /** Stores clock-ins and clock-outs in the day's record, which has one entry with a history for each due time. */
  storeClocks(
    ownerId: string,
    day: string,
    states: readonly ClockedState[],
    approval: Pick<CheckinRecordDetailsVo, 'workflowId' | 'workStatus'> = {},
  ) {
    const record = this.clockedDays.find({ ownerId, where: { day } })
    const details = [...(record?.details ?? [])]
    for (const state of states) {
      const { checkinType, commuteTimes } = state
      const position = details.findIndex(
        detail => detail.checkinType === checkinType && detail.commuteTimes === commuteTimes,
      )
      const earlier = details.splice(position, position < 0 ? 0 : 1).at(0)
      details.push({
        ...state,
        ...approval,
        checkinRecordDetailsId: earlier?.checkinRecordDetailsId ?? newId(),
        checkinRecordDetailsHis: [
          ...(earlier?.checkinRecordDetailsHis ?? []),
          { ...state, checkinRecordDetailsHisId: newId() },
        ],
      })
    }
    details.sort((one, other) => one.commuteTimes - other.commuteTimes || one.checkinType - other.checkinType)
    if (record) return void this.clockedDays.change(record.id, { details })
    const { companyId } = this.services.people.accounts.get(ownerId)!
    const { shiftId } = this.planOf(ownerId)
    this.clockedDays.insert({ day, shiftId, details }, { companyId, ownerId, createdAt: this.services.now() })
  }
}

export const attendanceOf = defineDomain(services => new Attendance(services))
