import type { PersonalAttendanceRecordVo } from '../../src/api/records/attendance'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { addDays, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { dayPoints, type DayPoint } from '../../src/features/attendance/rules/points'
import {
  dayWithFlags,
  dayEndsAt,
  early,
  late,
  countsAsMissingAt,
  outOfRange,
} from '../../src/features/attendance/rules/status'
import type { Services } from '../services'
import { scheduledDay, type Attendance, type ClockedState } from './attendance'
import { shifts, type ShiftId } from './rules'

/** The kinds of reminders, as the card in the chat knows them. */
const kinds = { late: 1, early: 2, absent: 3, missing: 4, outside: 5, good: 6, due: 7 }

interface Reminder {
  at: number
  kind: 'due' | 'missing' | 'absent'
  point?: DayPoint
}

/** Ten minutes before work and at its end; half an hour after a point; and when the day is over. */
function remindersOf(day: PersonalAttendanceRecordVo): Reminder[] {
  return [
    ...dayPoints(day)
      .filter(({ clockInTime }) => clockInTime)
      .flatMap((point): Reminder[] => [
        {
          kind: 'due',
          at: toTimestamp(point.latestDueAt) - (point.checkinType === 1 ? 10 * minute : 0),
          point,
        },
        { kind: 'missing', at: countsAsMissingAt(day, point), point },
      ]),
    { kind: 'absent', at: dayEndsAt(day) },
  ]
}

/** What fell due longer ago, while the server was down, is dropped. */
const patience = 5 * minute
const entry = 'attendance-reminder'
const personal = 'attendance-reminder-of-person'

/** Tells people of their clocks, and of those they forget. */
export class Reminders {
  constructor(
    private readonly services: Pick<Services, 'jobQueue' | 'chat' | 'now' | 'people'>,
    private readonly attendance: Attendance,
  ) {
    services.jobQueue.on(entry, (shiftId, at) => this.run(shiftId as ShiftId, at))
    services.jobQueue.on(personal, (subject, at) => services.now() - at < patience && this.remind(subject))
    for (const shiftId of Object.keys(shifts)) this.schedule(shiftId as ShiftId, services.now())
  }

  private around = (shiftId: ShiftId, moment: number) =>
    [-2, -1, 0, 1].flatMap(days => {
      const date = addDays(moment, days)
      return remindersOf(scheduledDay(shiftId, date)).map(({ at }, index) => ({ at, date, index }))
    })

  private schedule(shiftId: ShiftId, after: number) {
    const times = this.around(shiftId, after).map(({ at }) => at)
    this.services.jobQueue.schedule(entry, shiftId, Math.min(...times.filter(at => at > after)))
  }

  private run(shiftId: ShiftId, at: number) {
    const now = this.services.now()
    if (now - at < patience)
      for (const { date, index } of this.around(shiftId, at).filter(each => each.at === at)) {
        const people = this.services.people.accounts.ids({ where: { gone: false, visitor: false } })
        this.services.jobQueue.enqueueAll(
          personal,
          people.map(userId => `${userId} ${date} ${index} ${shiftId}`),
        )
      }
    this.schedule(shiftId, Math.max(at, now - patience))
  }

  /** On work days, and not for what lies in a leave. Whoever goes on with overtime hears of it after that. */
  private remind(subject: string) {
    const [userId, date, index, shiftId] = subject.split(' ')
    if (this.attendance.planOf(userId).shiftId !== shiftId) return
    const now = this.services.now()
    const day = this.attendance.day(userId, date)
    const { isHired, isAbsent } = dayWithFlags(day, now)
    if (day.shiftType !== 1 || !isHired) return
    const { at, kind, point } = remindersOf(day)[Number(index)]
    if (at > now) return this.services.jobQueue.schedule(personal, subject, at)
    if (!point) return isAbsent ? this.tell(userId, 'absent', date) : undefined
    if (point.clock || point.leave) return
    const { checkinType, time: attendanceTime } = point
    this.tell(userId, kind, date, { checkinType, attendanceTime, lackOfCardsTime: 30 })
  }

  /** What there is to say of a clock that was just made. */
  notifyOfClock({ userId }: SessionUser, date: string, state: ClockedState) {
    const day = dayWithFlags(this.attendance.day(userId, date), this.services.now())
    if (day.shiftType !== 1) return
    const points = day.points.filter(({ leave }) => !leave)
    const point = points.find(({ clockInTime }) => clockInTime === state.punchingTimeRequirements)
    if (!point) return
    const { checkinType, location, lateArrivalTime, earlyLeaveTime } = state
    const about = {
      checkinType,
      location,
      lateArrivalTime,
      earlyLeaveTime,
      attendanceTime: formatDate(state.punchingTimeRequirements, 'HH:mm'),
      clockInTime: formatDate(state.checkinTime, 'HH:mm'),
    }
    if (point.states.includes(late)) this.tell(userId, 'late', date, about)
    if (point.states.includes(early)) this.tell(userId, 'early', date, about)
    if (day.isAbnormal && point.states.includes(outOfRange)) this.tell(userId, 'outside', date, about)
    const isGood = points.every(
      ({ clock, states }) => clock?.checkinStatus === 1 && !(day.isAbnormal && states.includes(outOfRange)),
    )
    if (point === points.at(-1) && isGood) this.tell(userId, 'good', date, about)
  }

  private tell(userId: string, kind: keyof typeof kinds, attendanceDate: string, about: object = {}) {
    const { people, chat } = this.services
    const nickName = people.nameOf(userId)
    const data = { adReminderType: kinds[kind], userId, nickName, attendanceDate, ...about }
    chat.notify({ to: userId, description: 'attendanceReminder', data })
  }
}
