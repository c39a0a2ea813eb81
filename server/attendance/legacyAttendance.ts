import gcoord from 'gcoord'
import type { ClockInEntry, PersonalAttendanceRecordVo } from '../../src/api/records/attendance'
import type { AnyDay, DaySummary, ShiftPoint } from '../../src/api/records/shiftPoints'
import type { SessionUser } from '../../src/api/records/session'
import { getTime } from '../../src/app/formatting/dates'
import { addDays, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { decodeSafely } from '../../src/app/formatting/values'
import { hasFixedHours, toShiftKind } from '../../src/features/attendance/rules/clocking'
import { clockPoints, dayPoints, dueAt, nextClockIndex } from '../../src/features/attendance/rules/points'
import {
  dayWithFlags,
  dayStatus,
  getDaysInMonth,
  pointStates,
} from '../../src/features/attendance/rules/status'
import { Refused } from '../http/responses'
import { approvalForm } from '../approvals/requests'
import { approvalsOf } from '../approvals/approvals'
import type { Services } from '../services'
import type { Attendance, Punch } from './attendance'

/** Leave types on the old attendance pages, by those on the new ones. */
const leaveTypes: Record<number, number> = { 1: 4, 2: 5, 3: 3, 8: 2 }
const statusCodes: Record<string, number> = { 迟到: 2, 缺卡: 3, 缺勤: 3, 早退: 4, 超出打卡范围: 5 }

const idOf = (date: string, { serialNumber, checkinType }: ClockInEntry) =>
  `${date}_${serialNumber}_${checkinType}`

/** Serves the old attendance pages, with the same records and rules as for the new ones. */
export class LegacyAttendance {
  constructor(
    private readonly services: Services,
    private readonly attendance: Attendance,
  ) {}

  /** Today's date means the current shift, which may have begun yesterday. */
  anyDay({ userId }: SessionUser, requestedDate: string): AnyDay {
    const current = this.attendance.shiftDateOf(userId)
    const date = requestedDate === addDays(this.services.now(), 0) ? current : requestedDate
    const day = this.attendance.day(userId, date)
    const [place] = this.attendance.ruleOn(userId, date).punchSettings
    const [longitude, latitude] = place
      ? gcoord.transform([place.longitude, place.latitude], gcoord.GCJ02, gcoord.BD09)
      : []
    return {
      workDay: date,
      attendance: this.pointsOf(userId, day, date === current),
      machine: latitude && longitude ? { latitude, longitude } : undefined,
    }
  }

  month({ userId }: SessionUser, month: string): DaySummary[] {
    const period = { from: `${month}-01`, to: getDaysInMonth(month).at(-1)!.dayStr }
    const now = this.services.now()
    return this.attendance.days(userId, period, { waiting: false }).map(day => {
      const statusOfDay = dayStatus(dayWithFlags(day, now), now)
      return {
        day: Number(day.date.slice(8)),
        week: '日一二三四五六'[new Date(toTimestamp(day.date)).getDay()],
        workDate: day.date,
        status: !statusOfDay ? 0 : ['正常', '补卡'].includes(statusOfDay.label) ? 1 : 2,
        recordList: this.pointsOf(userId, day),
      }
    })
  }

  private pointsOf(userId: string, day: PersonalAttendanceRecordVo, isCurrent = false): ShiftPoint[] {
    const { date } = day
    const now = this.services.now()
    const points = dayPoints(day)
    /** On days off and in free shifts, nobody is late or early. */
    const toleratedMinutes = hasFixedHours(toShiftKind(day)) ? 0 : 24 * 60
    const current = isCurrent ? (nextClockIndex(points, now, day.shiftType) ?? 0) : -1
    const cards = this.attendance.makeupCardsOfDay(userId, date)
    return points.map((point, index) => {
      const { clock, leave, checkinType, time: workDate } = point
      const due = toTimestamp(point.clockInTime)
      const next = toTimestamp(points[index + 1]?.clockInTime)
      const [state] = pointStates(day, point, now)
      const card = cards.find(
        ({ AdMakeupCardRecord: card }) =>
          card!.checkinType === checkinType && Number(card!.commuteTimes) === point.serialNumber,
      )
      return {
        id: idOf(date, point),
        recordId: clock?.checkinRecordDetailsId,
        type: checkinType,
        workDate,
        thisTime: index === current ? 1 : 0,
        late: toleratedMinutes || (point.lateArrivalTime ?? 0),
        early: toleratedMinutes || (point.earlyLeaveTime ?? 0),
        // Minutes until the next clock-in or clock-out is due. From then on, the old page shows a clock-in as missing
        // instead of late.
        upMiss: next > due ? (next - due) / minute : 0,
        attendancePoint: clock?.location,
        workedDate: clock && getTime(clock.checkinTime),
        leaveType: leave && !clock ? leaveTypes[leave.leaveType ?? 0] : undefined,
        attendanceStatus:
          state && (day.shiftType === 1 || clock) ? (statusCodes[state.label] ?? 1) : undefined,
        workflowStatus: card?.status,
      }
    })
  }

  /** Finds a due clock-in or clock-out by its time, since the old attendance page doesn't send its number. */
  findPoint({ userId }: SessionUser, type: number, time: string) {
    const date = this.attendance.shiftDateOf(userId)
    const points = clockPoints(this.attendance.ruleOn(userId, date).shiftVo, date)
    const point = points.find(({ checkinType, time: own }) => checkinType === type && own === time)
    if (!point) throw new Refused('班次已有变化，请刷新后重试')
    return { date, checkinType: point.checkinType, commuteTimes: point.serialNumber }
  }

  /** Requests a correction of a clock-in or clock-out (makeup card), and returns the id of the approval. */
  requestMakeupCard(
    user: SessionUser,
    { id, remark, fileUrl }: { id: string; remark: string; fileUrl: string },
  ) {
    const [attendanceDate = ''] = id.split('_')
    const point = dayPoints(this.attendance.day(user.userId, attendanceDate)).find(
      point => idOf(attendanceDate, point) === id,
    )
    const approvals = approvalsOf(this.services)
    const template = approvals.templates.records.find({
      companyId: user.companyId,
      where: { workflowType: 4, workflowSubtype: 4 },
    })
    if (!point || !template) throw new Refused('无法补卡，请联系系统管理员')
    const files = fileUrl.split(',').filter(Boolean)
    return approvals.create(
      user,
      approvalForm.parse({
        workflowTemplateId: template.id,
        extendTitle: template.workflowTemplateName,
        workflowFieldContentBos: [],
        makeupCardRecordEditBo: {
          attendanceDate,
          makeupCardTime: `${attendanceDate} ${getTime(dueAt(point))}`,
          makeupCardReason: remark,
          checkinType: point.checkinType,
          commuteTimes: point.serialNumber,
          attachment: JSON.stringify(
            files.map(url => ({ url, name: decodeSafely(url.slice(url.lastIndexOf('/') + 1)) })),
          ),
        },
      }),
    )
  }
}

/** Converts the Baidu coordinates of the old attendance pages to those used elsewhere. */
export function fromBaidu<Place extends Pick<Punch, 'latitude' | 'longitude'>>(place: Place): Place {
  const [longitude, latitude] = gcoord.transform([place.longitude, place.latitude], gcoord.BD09, gcoord.GCJ02)
  return { ...place, latitude, longitude }
}
