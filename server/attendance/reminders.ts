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

/** Values of `adReminderType`, by which the card in the chat chooses its text. */
const reminderTypes = { late: 1, early: 2, absent: 3, missing: 4, outside: 5, good: 6, due: 7 }

interface Reminder {
  at: number
  kind: 'due' | 'missing' | 'absent'
  point?: DayPoint
}

/**
 * Returns the reminders of a day: 10 minutes before a clock-in is due, when a clock-out is due, half an hour after
 * either, and at the end of the day.
 */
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

/** Older reminders are dropped, for example after the server was down. */
const maxDelay = 5 * minute
const shiftJob = 'attendance-reminder'
const personJob = 'attendance-reminder-of-person'

export class Reminders {
  constructor(
    private readonly services: Pick<Services, 'jobQueue' | 'chat' | 'now' | 'people'>,
    private readonly attendance: Attendance,
  ) {
    services.jobQueue.on(shiftJob, (shiftId, at) => this.run(shiftId as ShiftId, at))
    services.jobQueue.on(personJob, (subject, at) => services.now() - at < maxDelay && this.remind(subject))
    // Keeps jobs that became due while the server restarted. Others may be wrong: the clock or the shifts may have
    // changed.
    for (const shiftId of Object.keys(shifts))
      if (!services.jobQueue.isDue(shiftJob, shiftId)) this.schedule(shiftId as ShiftId, services.now())
  }

  private remindersNear = (shiftId: ShiftId, time: number) =>
    [-2, -1, 0, 1].flatMap(days => {
      const date = addDays(time, days)
      return remindersOf(scheduledDay(shiftId, date)).map(({ at }, index) => ({ at, date, index }))
    })

  private schedule(shiftId: ShiftId, after: number) {
    const times = this.remindersNear(shiftId, after).map(({ at }) => at)
    this.services.jobQueue.schedule(shiftJob, shiftId, Math.min(...times.filter(at => at > after)))
  }

  private run(shiftId: ShiftId, at: number) {
    const now = this.services.now()
    if (now - at < maxDelay)
      for (const { date, index } of this.remindersNear(shiftId, at).filter(each => each.at === at)) {
        const people = this.services.people.accounts.ids({ where: { gone: false, visitor: false } })
        this.services.jobQueue.enqueueAll(
          personJob,
          people.map(userId => `${userId} ${date} ${index} ${shiftId}`),
        )
      }
    this.schedule(shiftId, Math.max(at, now - maxDelay))
  }

  /**
   * Reminds a person who hasn't clocked in or out, but not on days off or during a leave, and only in companies where
   * people clock in. Overtime may delay reminders.
   */
  private remind(subject: string) {
    const [userId, date, index, shiftId] = subject.split(' ')
    const { companyId = '' } = this.services.people.accounts.get(userId) ?? {}
    if (this.attendance.planOf(userId).shiftId !== shiftId || !this.attendance.isUsedIn(companyId)) return
    const now = this.services.now()
    const day = this.attendance.day(userId, date)
    const { isHired, isAbsent } = dayWithFlags(day, now)
    if (day.shiftType !== 1 || !isHired) return
    const { at, kind, point } = remindersOf(day)[Number(index)]
    if (at > now) return this.services.jobQueue.schedule(personJob, subject, at)
    if (!point) return isAbsent ? this.notify(userId, 'absent', date) : undefined
    if (point.clock || point.leave) return
    const { checkinType, time: attendanceTime } = point
    this.notify(userId, kind, date, { checkinType, attendanceTime, lackOfCardsTime: 30 })
  }

  /** Tells users that they were late, early or out of range, or praises a day without any of these. */
  notifyOfClock({ userId }: SessionUser, date: string, state: ClockedState) {
    const day = dayWithFlags(this.attendance.day(userId, date), this.services.now())
    if (day.shiftType !== 1) return
    const points = day.points.filter(({ leave }) => !leave)
    const point = points.find(({ clockInTime }) => clockInTime === state.punchingTimeRequirements)
    if (!point) return
    const { checkinType, location, lateArrivalTime, earlyLeaveTime } = state
    const details = {
      checkinType,
      location,
      lateArrivalTime,
      earlyLeaveTime,
      attendanceTime: formatDate(state.punchingTimeRequirements, 'HH:mm'),
      clockInTime: formatDate(state.checkinTime, 'HH:mm'),
    }
    if (point.states.includes(late)) this.notify(userId, 'late', date, details)
    if (point.states.includes(early)) this.notify(userId, 'early', date, details)
    if (day.isAbnormal && point.states.includes(outOfRange)) this.notify(userId, 'outside', date, details)
    const isGood = points.every(
      ({ clock, states }) => clock?.checkinStatus === 1 && !(day.isAbnormal && states.includes(outOfRange)),
    )
    if (point === points.at(-1) && isGood) this.notify(userId, 'good', date, details)
  }

  private notify(
    userId: string,
    kind: keyof typeof reminderTypes,
    attendanceDate: string,
    details: object = {},
  ) {
    const { people, chat } = this.services
    const nickName = people.nameOf(userId)
    const data = { adReminderType: reminderTypes[kind], userId, nickName, attendanceDate, ...details }
    chat.notify({ to: userId, description: 'attendanceReminder', data })
  }
}
