import type { MakeupCardRecord } from '../../src/api/records/approvals'
import type {
  AskedCard,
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
import { addDays, minute } from '../../src/app/formatting/dateMath'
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

/** What someone has clocked for the shift of one day. */
interface ClockedDay {
  day: string
  shiftId: string
  details: Omit<CheckinRecordDetailsVo, 'checkinRecordId'>[]
}

/** In which shift someone works, and since when. */
interface WorkPlan {
  shiftId: ShiftId
  hireDate: string
}

/** Where the people of a company clock in. */
type ClockInPlace = Pick<PunchSetting, 'location' | 'latitude' | 'longitude' | 'distance'>

/** A clock of the app. Time and state are the server's own. */
export type Punch = Pick<
  ClockInDetail,
  'checkinType' | 'commuteTimes' | 'latitude' | 'longitude' | 'location' | 'imageUrl'
>

/** The dates of a period, of a year at the most. */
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

const touches = (date: string, { stime, etime }: { stime: string; etime: string }) =>
  stime.slice(0, 10) <= date && date <= etime.slice(0, 10)

/** A state of a clock point, as it goes into its history. */
export type ClockedState = Omit<CheckinRecordDetailsHis, 'checkinRecordDetailsHisId'>

type Clocked = Pick<CheckinRecordDetailsVo, 'checkinType' | 'commuteTimes'>

/** Tells the clock point that a clock or a card is for. */
export const matchesPoint =
  ({ checkinType, commuteTimes }: Clocked) =>
  (point: ClockInEntry) =>
    point.checkinType === checkinType && point.serialNumber === commuteTimes

/** A day with its shift alone. On rest days its times stand too, or nobody could clock. */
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

/** Shifts, clocks and absences. Absences and overtime stand in the approvals: there is no copy of them. */
export class Attendance {
  readonly plans
  readonly places
  private readonly clocked
  private readonly approvals

  constructor(private readonly services: Base & { people: People }) {
    const { db } = services
    this.clocked = new Records<ClockedDay>(db, 'clocked-day', { fields: ['day'] })
    this.plans = new Records<WorkPlan>(db, 'work-plan')
    this.places = new Records<ClockInPlace>(db, 'clock-in-place')
    this.approvals = approvalRecords(services)
  }

  /** Without a plan someone works by day, since they have their account. */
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

  /** The day whose shift the user clocks now, or at another moment. */
  shiftDateOf(userId: string, moment = this.services.now()) {
    const [yesterday, today] = this.days(
      userId,
      { from: addDays(moment, -1), to: addDays(moment, 0) },
      { waiting: false },
    )
    return currentShiftDate(moment, yesterday, today)
  }

  clocksOn = (userId: string, date: string) => this.clocksIn(userId, { from: date, to: date }).get(date)

  /** What the user has clocked, by the day of the shift. */
  private clocksIn(ownerId: string, { from, to }: DateRange) {
    const records = this.clocked.list({ ownerId, where: { day: { from, to } } })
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

  /** One day, with what has passed of what the user has asked for. */
  day = (userId: string, date: string) => this.days(userId, { from: date, to: date }, { waiting: false })[0]

  /** The days of a period with what the user has asked for. With `waiting` also what nobody has decided yet. */
  days(userId: string, period: DateRange, { waiting }: { waiting: boolean }): PersonalAttendanceRecordVo[] {
    // Overtime before a shift may stand on the day before, and what follows it on the day after.
    const around = { from: addDays(period.from, -1), to: addDays(period.to, 1) }
    const asked = listBuiltIns(this.approvals, userId, { ...around, waiting: true })
    const approvals = waiting ? asked : asked.filter(({ status }) => status === 2)
    const overtime = asked.flatMap(({ AdOvertimeRecord }) => AdOvertimeRecord?.details ?? [])
    const clocks = this.clocksIn(userId, period)
    const { shiftId, hireDate } = this.planOf(userId)
    return datesOf(period).map(date => {
      const [before, next] = [-1, 1].map(days => addDays(date, days))
      const near = overtime.filter(({ overtimeDate }) => before <= overtimeDate && overtimeDate <= next)
      /** The approvals' spans on this day. */
      const spans = (spansOf: (approval: Approval) => { stime: string; etime: string }[] | undefined) =>
        approvals.flatMap(approval =>
          (spansOf(approval) ?? []).map(({ stime, etime }) => ({ stime, etime, workflowId: approval.id })),
        )
      const whole = (record?: { stime: string; etime: string }) =>
        record && touches(date, record) ? [record] : []
      return {
        ...scheduledDay(shiftId, date),
        hireDate,
        checkinRecordVo: clocks.get(date),
        leaveInfoDetailVos: approvals.flatMap(({ id: workflowId, AdLeaveInfo: leave }) =>
          // Without fixed hours a leave has no days of its own.
          (leave?.details?.length ? leave.details.filter(day => day.leaveDate === date) : whole(leave)).map(
            ({ stime, etime }) => ({ stime, etime, workflowId, leaveType: leave!.leaveType }),
          ),
        ),
        outingRecordList: spans(({ AdOutingRecord }) => whole(AdOutingRecord)),
        businessTripRecordList: spans(({ AdBusinessTripRecord }) => whole(AdBusinessTripRecord)),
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
        overtimeBegin: overtimeBegin(shifts[shiftId], date, near),
        overtimeEnd: overtimeEnd(shifts[shiftId], date, near),
        makeupCards: asked.flatMap(({ id: workflowId, AdMakeupCardRecord: card }) =>
          card?.attendanceDate === date ? { ...card, workflowId } : [],
        ),
      }
    })
  }

  /** The makeup cards for days of a month ("YYYY-MM"), also those that wait for a decision. */
  makeupCardsOfMonth = (userId: string, month: string): AskedCard[] =>
    listBuiltIns(this.approvals, userId, {
      from: `${month}-01`,
      to: `${month}-31`,
      waiting: true,
      builtIn: 'AdMakeupCardRecord',
    }).map(({ id, AdMakeupCardRecord }) => ({ ...AdMakeupCardRecord!, workflowId: id }))

  /** The makeup cards for a day, also those that were rejected; the latest first. */
  makeupCardsOfDay = (ownerId: string, date: string) =>
    this.approvals.list({
      ownerId,
      where: { builtIn: 'AdMakeupCardRecord', firstDay: date, status: [1, 2, 3] },
    })

  /**
   * The minutes left. What nobody has decided yet is taken off too, or it could be taken twice. Annual leave counts
   * to the year in which it begins.
   */
  balance(userId: string, year = formatDate(this.services.now(), 'YYYY')): HolidayBalance {
    const always = { from: '0000', to: '9999' }
    const leaves = listBuiltIns(this.approvals, userId, { ...always, waiting: true, builtIn: 'AdLeaveInfo' })
    const taken = (leaveType: number, since = '') =>
      leaves
        .filter(
          ({ AdLeaveInfo, firstDay }) => AdLeaveInfo!.leaveType === leaveType && firstDay!.startsWith(since),
        )
        .reduce((sum, { AdLeaveInfo }) => sum + AdLeaveInfo!.duration, 0)
    const earned = listBuiltIns(this.approvals, userId, {
      ...always,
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

  /** The days of a month ("YYYY-MM") and their sums. */
  month(userId: string, month: string): AttendanceStatistics {
    const period = { from: addDays(`${month}-01`, -1), to: getDaysInMonth(month).at(-1)!.dayStr }
    const [before, ...days] = this.days(userId, period, { waiting: false })
    return {
      personalAttendanceRecordVos: days,
      ...monthSums(days, before, this.services.now()),
      cardReplenishmentRequestCount: this.makeupCardsOfMonth(userId, month).length,
    }
  }

  /** The user clocks a point of the shift under way. One that has just ended may still stand on the phone. */
  clock(userId: string, date: string, { checkinType, commuteTimes, ...punch }: Punch) {
    const now = this.services.now()
    if (![now, now - 10 * minute].some(moment => this.shiftDateOf(userId, moment) === date))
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

  /** The day to which one of the user's own records belongs. */
  dayOf(userId: string, checkinRecordId: string) {
    const record = this.clocked.get(checkinRecordId)
    if (record?.createId !== userId) throw new Refused('打卡记录不存在，请刷新后重试')
    return record.day
  }

  /** A makeup card that has passed stands for the clock that was missed. */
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

  /** A clock point has one entry with its history, and a day of someone's shift one record. */
  storeClocks(
    ownerId: string,
    day: string,
    states: readonly ClockedState[],
    approval: Pick<CheckinRecordDetailsVo, 'workflowId' | 'workStatus'> = {},
  ) {
    const record = this.clocked.find({ ownerId, where: { day } })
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
    if (record) return void this.clocked.change(record.id, { details })
    const { companyId } = this.services.people.accounts.get(ownerId)!
    const { shiftId } = this.planOf(ownerId)
    this.clocked.insert({ day, shiftId, details }, { companyId, ownerId, createdAt: this.services.now() })
  }
}

export const attendanceOf = defineDomain(services => new Attendance(services))
