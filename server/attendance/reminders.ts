import type { PersonalAttendanceRecordVo, ShiftVo } from '../../src/api/records/attendance'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { dayAfter, minute, momentOf } from '../../src/features/attendance/rules/moments'
import { clockPoints, dayPoints, type ClockPoint } from '../../src/features/attendance/rules/points'
import { clockInItemTransform, isLeaveFn } from '../../src/features/attendance/rules/status'
import type { Services } from '../services'
import type { Attendance, ClockedState } from './attendance'
import { shifts, type ShiftId } from './rules'

/** The kinds of reminders, as the card in the chat knows them. */
const kinds = { late: 1, early: 2, absent: 3, missing: 4, outside: 5, good: 6, due: 7 }
/** Those that phones announce; the others answer to what the user has just done. */
const announced: Partial<Record<keyof typeof kinds, string>> = {
  absent: '缺勤提醒',
  missing: '缺卡提醒',
  due: '打卡提醒',
}

interface Reminder {
  at: number
  kind: 'due' | 'missing' | 'absent'
  date: string
  point?: ClockPoint
}

/** Ten minutes before work and at its end; half an hour after a point; and when the day is over. */
export function remindersOf(shift: ShiftVo, date: string): Reminder[] {
  const points = clockPoints(shift, date).filter(({ clockInTime }) => clockInTime)
  const times = points.map(({ clockInTime }) => momentOf(clockInTime))
  const dayEnd = Math.max(momentOf(`${dayAfter(date, 1)} 00:00`), ...times)
  return [
    ...points.flatMap((point, index): Reminder[] => [
      { kind: 'due', at: times[index] - (point.checkinType === 1 ? 10 * minute : 0), date, point },
      { kind: 'missing', at: times[index] + 30 * minute, date, point },
    ]),
    { kind: 'absent', at: dayEnd, date },
  ]
}

/** What fell due longer ago, while the server was down, is dropped. */
const patience = 5 * minute
const entry = 'attendance-reminder'

/** Tells people of their clocks, and of those they forget. */
export class Reminders {
  constructor(
    private readonly services: Pick<Services, 'agenda' | 'chat' | 'now' | 'people'>,
    private readonly attendance: Attendance,
  ) {
    services.agenda.on(entry, (shiftId, at) => this.run(shiftId as ShiftId, at))
    for (const shiftId of Object.keys(shifts)) this.schedule(shiftId as ShiftId, services.now())
  }

  private around = (shiftId: ShiftId, moment: number) =>
    [-2, -1, 0, 1].flatMap(days => remindersOf(shifts[shiftId], dayAfter(moment, days)))

  private schedule(shiftId: ShiftId, after: number) {
    const times = this.around(shiftId, after).map(({ at }) => at)
    this.services.agenda.set(entry, shiftId, Math.min(...times.filter(at => at > after)))
  }

  private run(shiftId: ShiftId, at: number) {
    const now = this.services.now()
    if (now - at < patience)
      for (const reminder of this.around(shiftId, at).filter(each => each.at === at))
        this.services.agenda.forEach(
          () => this.services.people.accounts.ids({ where: { gone: false, visitor: false } }),
          userId => this.attendance.planOf(userId).shiftId === shiftId && this.remind(userId, reminder),
        )
    this.schedule(shiftId, Math.max(at, now - patience))
  }

  /** On work days, and not for what lies in a leave. */
  private remind(userId: string, { kind, date, point }: Reminder) {
    const [day] = this.attendance.days(userId, { from: date, to: date }, { waiting: false })
    const { isHire, isAbsence } = clockInItemTransform(day, this.services.now())
    if (day.shiftType !== 1 || !isHire) return
    if (!point) return isAbsence ? this.tell(userId, 'absent', date) : undefined
    const isClocked = dayPoints(day).some(
      ({ clockInTime, checkCardInfo }) => checkCardInfo && clockInTime === point.clockInTime,
    )
    if (isClocked || isLeaveFn(point.clockInTime, day.leaveInfoDetailVos)) return
    const { checkinType, time: attendanceTime } = point
    this.tell(userId, kind, date, { checkinType, attendanceTime, lackOfCardsTime: 30 })
  }

  /** What there is to say of a clock that was just made. */
  clocked({ userId }: SessionUser, date: string, state: ClockedState) {
    const [day] = this.attendance.days(userId, { from: date, to: date }, { waiting: false })
    if (day.shiftType !== 1) return
    const points = dayPoints(day).filter(({ clockInTime }) => !isLeaveFn(clockInTime, day.leaveInfoDetailVos))
    const position = points.findIndex(({ clockInTime }) => clockInTime === state.punchingTimeRequirements)
    if (position < 0) return
    const { checkinType, checkinStatus, location, lateArrivalTime, earlyLeaveTime } = state
    const about = {
      checkinType,
      location,
      lateArrivalTime,
      earlyLeaveTime,
      attendanceTime: formatDate(state.punchingTimeRequirements, 'HH:mm'),
      clockInTime: formatDate(state.checkinTime, 'HH:mm'),
    }
    if (checkinStatus === 2) this.tell(userId, 'late', date, about)
    if (checkinStatus === 3) this.tell(userId, 'early', date, about)
    if (state.locationStatus === 2 && !isAway(day)) this.tell(userId, 'outside', date, about)
    const isGood = points.every(
      ({ checkCardInfo: clock }) => clock?.checkinStatus === 1 && (clock.locationStatus === 1 || isAway(day)),
    )
    if (position === points.length - 1 && isGood) this.tell(userId, 'good', date, about)
  }

  private tell(userId: string, kind: keyof typeof kinds, attendanceDate: string, about: object = {}) {
    const { userCode: to, nickName } = this.services.people.user(userId)!
    const data = JSON.stringify({ adReminderType: kinds[kind], userId, nickName, attendanceDate, ...about })
    this.services.chat.notify({ to, description: 'attendanceReminder', data, text: announced[kind] })
  }
}

/** On a trip or an outing people clock wherever they are. */
const isAway = ({ businessTripRecordList, outingRecordList }: PersonalAttendanceRecordVo) =>
  businessTripRecordList.length + outingRecordList.length > 0
