import type { MakeupCardRecord } from '../../src/api/records/approvals'
import type {
  CheckinRecordDetailsVo,
  CheckinRecordVo,
  ClockInRule,
  DayType,
  HolidayBalance,
  PersonalAttendanceRecordVo,
  ShiftVo,
} from '../../src/api/records/attendance'
import { formatDate, timeToDate } from '../../src/app/dates'
import { approvalRecords, builtInsOf, type Approval, type Days } from '../approvals/store'
import type { Base } from '../base'
import { newId, Records, type Stored } from '../records'
import type { People } from '../people'
import { annualLeave, dayShift, makeupRule } from './rules'

/** What someone has clocked for the shift of one day. */
interface ClockedDay {
  day: string
  shiftId: string
  details: CheckinRecordDetailsVo[]
}

/** The dates of a period, of a year at the most. */
function datesOf({ from, to }: Days) {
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

/** Shifts, clocks and absences. Absences and overtime stand in the approvals: there is no copy of them. */
export class Attendance {
  private readonly clocked
  private readonly approvals

  constructor(private readonly services: Base & { people: People }) {
    this.clocked = new Records<ClockedDay>(services.db, 'clocked-day', { fields: ['day'] })
    this.approvals = approvalRecords(services)
  }

  /** Who works when. */
  shiftOn(_userId: string, date: string): { shiftType: DayType; shiftId: string; shiftVo: ShiftVo } {
    const weekday = timeToDate(date)!.getDay()
    return { shiftType: weekday % 6 ? 1 : 2, shiftId: dayShift.shiftId, shiftVo: dayShift }
  }

  ruleOn = (userId: string, date: string): ClockInRule => ({
    ...this.shiftOn(userId, date),
    punchSettings: [],
    reissueCardRule: makeupRule,
  })

  clocksOn(userId: string, date: string): CheckinRecordVo | undefined {
    const record = this.clockedOn(userId, date)
    return (
      record && {
        checkinRecordId: record.id,
        shiftId: record.shiftId,
        shiftVo: this.shiftOn(userId, date).shiftVo,
        checkinRecordDetailsVos: record.details,
      }
    )
  }

  private clockedOn = (owner: string, day: string) => this.clocked.find({ owner, where: { day } })

  /** The days of a period with what the user has asked for. With `waiting` also what nobody has decided yet. */
  days(userId: string, period: Days, { waiting }: { waiting: boolean }): PersonalAttendanceRecordVo[] {
    const approvals = builtInsOf(this.approvals, userId, { ...period, waiting })
    return datesOf(period).map(date => {
      /** The approvals' spans on this day. */
      const spans = (spansOf: (approval: Approval) => { stime: string; etime: string }[] | undefined) =>
        approvals.flatMap(approval =>
          (spansOf(approval) ?? []).map(({ stime, etime }) => ({ stime, etime, workflowId: approval.id })),
        )
      const whole = (record?: { stime: string; etime: string }) =>
        record && touches(date, record) ? [record] : []
      return {
        date,
        ...this.shiftOn(userId, date),
        checkinRecordVo: this.clocksOn(userId, date),
        leaveInfoDetailVos: spans(({ AdLeaveInfo: leave }) =>
          // Without fixed hours a leave has no days of its own.
          leave?.details?.length ? leave.details.filter(day => day.leaveDate === date) : whole(leave),
        ),
        outingRecordList: spans(({ AdOutingRecord }) => whole(AdOutingRecord)),
        businessTripRecordList: spans(({ AdBusinessTripRecord }) => whole(AdBusinessTripRecord)),
        overtimeRecordDetailVos: spans(({ AdOvertimeRecord }) =>
          AdOvertimeRecord?.details.filter(day => day.overtimeDate === date),
        ),
      }
    })
  }

  /** The makeup cards for days of a month ("YYYY-MM"), also those that wait for a decision. */
  makeupsIn = (userId: string, month: string) =>
    builtInsOf(this.approvals, userId, {
      from: `${month}-01`,
      to: `${month}-31`,
      waiting: true,
      builtIn: 'AdMakeupCardRecord',
    })

  /** The minutes left. What nobody has decided yet is taken off too, or it could be taken twice. */
  balance(userId: string): HolidayBalance {
    const taken = (leaveType: number, period: Days) =>
      builtInsOf(this.approvals, userId, { ...period, waiting: true, builtIn: 'AdLeaveInfo' })
        .map(({ AdLeaveInfo }) => AdLeaveInfo!)
        .filter(leave => leave.leaveType === leaveType)
        .reduce((sum, { duration }) => sum + duration, 0)
    const year = formatDate(this.services.now(), 'YYYY')
    const always = { from: '0000', to: '9999' }
    const earned = builtInsOf(this.approvals, userId, {
      ...always,
      waiting: false,
      builtIn: 'AdOvertimeRecord',
    })
      .filter(({ AdOvertimeRecord }) => AdOvertimeRecord!.exchangeMethod === 1)
      .reduce((sum, { AdOvertimeRecord }) => sum + AdOvertimeRecord!.duration, 0)
    return {
      leaveOfAbsence: 0,
      annualLeave: annualLeave - taken(2, { from: `${year}-01-01`, to: `${year}-12-31` }),
      sickLeave: 0,
      marriageLeave: 0,
      bereavementLeave: 0,
      maternityLeave: 0,
      paternityLeave: 0,
      compensatoryLeave: earned - taken(8, always),
    }
  }

  /** A makeup card that has passed stands for the clock that was missed. */
  makeUp(approval: Stored<Approval>, card: MakeupCardRecord) {
    const { createId, companyId, id: workflowId } = approval
    const { attendanceDate: day, checkinType, commuteTimes } = card
    const { shiftId } = this.shiftOn(createId, day)
    const record =
      this.clockedOn(createId, day) ??
      this.clocked.insert(
        { day, shiftId, details: [] },
        { company: companyId, owner: createId, at: this.services.now() },
      )
    const state = {
      checkinTime: formatDate(card.makeupCardTime),
      checkinStatus: 1,
      locationStatus: 1,
      cardPunchingMethod: 2,
      location: '',
      latitude: 0,
      longitude: 0,
    } as const
    const isSame = (detail: CheckinRecordDetailsVo) =>
      detail.checkinType === checkinType && detail.commuteTimes === commuteTimes
    const earlier = record.details.find(isSame)
    const detail: CheckinRecordDetailsVo = {
      ...state,
      checkinRecordId: record.id,
      checkinRecordDetailsId: earlier?.checkinRecordDetailsId ?? newId(),
      checkinType,
      commuteTimes,
      workflowId,
      workStatus: 2,
      checkinRecordDetailsHis: [
        ...(earlier?.checkinRecordDetailsHis ?? []),
        { ...state, checkinRecordDetailsHisId: newId(), checkinType, commuteTimes },
      ],
    }
    const details = [...record.details.filter(each => !isSame(each)), detail]
    details.sort((one, other) => one.commuteTimes - other.commuteTimes || one.checkinType - other.checkinType)
    this.clocked.change(record.id, { details })
  }
}
