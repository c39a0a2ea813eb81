import { Hono, type Context } from 'hono'
import { z } from 'zod'
import { body, change, validate, listQuery, ok, query } from '../http/responses'
import { approvalsOf } from '../approvals/approvals'
import { attendanceOf } from '../attendance/attendance'
import { Reminders } from '../attendance/reminders'
import { leaveRules, makeupRule } from '../attendance/rules'
import { fromBaidu, LegacyAttendance } from '../attendance/legacyAttendance'
import { seedAttendance } from '../attendance/seed'
import { day, requiredText, id, oneOf, pathOrNone, paths } from '../http/fields'
import type { RouteEnv, Services } from '../services'

const period = listQuery({ STime: day, etiem: day })
const monthText = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/)
const month = listQuery({ month: monthText })
const statistics = z.union([
  month,
  listQuery({ date: day }).transform(({ date }) => ({ from: date, to: date, waiting: false })),
  period.transform(({ STime: from, etiem: to }) => ({ from, to, waiting: true })),
])

const clockingForm = z.object({
  checkinType: oneOf(1, 2),
  commuteTimes: z.coerce.number().int().min(1).max(3),
  latitude: z.coerce.number().min(-90).max(90),
  longitude: z.coerce.number().min(-180).max(180),
  location: z.string().max(300).default(''),
  imageUrl: pathOrNone,
})
const pointClockingForm = z.object({
  attendanceType: oneOf(1, 2),
  timePart: z.string().max(20),
  attendancePoint: z.string().max(300).default(''),
  latitude: clockingForm.shape.latitude,
  longitude: clockingForm.shape.longitude,
})
const pointMonthQuery = listQuery({ monthStr: monthText })
const makeupForm = z.object({
  id: z.string().refine(id => /_[1-3]_[12]$/.test(id) && day.safeParse(id.slice(0, -4)).success),
  remark: requiredText(200),
  fileUrl: paths,
})
const firstClockingForm = z.object({ attendanceDate: day, detailsEditBo: clockingForm })
const laterClockingForm = clockingForm.extend({ checkinRecordId: id })

/** Users only see their own attendance, whatever id the request contains. */
const me = (c: Context<RouteEnv>) => c.get('user').userId

export function routes(services: Services) {
  const attendance = attendanceOf(services)

  /** Returns the attendance for approval forms. Pending approvals count too, so that nobody requests a day twice. */
  function requestedDays(c: Context<RouteEnv>) {
    const { STime: from, etiem: to } = query(c, period)
    return attendance.days(me(c), { from, to }, { waiting: true })
  }

  const reminders = new Reminders(services, attendance)
  const shiftPoints = new LegacyAttendance(services, attendance)
  const saveClocking = (c: Context<RouteEnv>, date: string, clocking: z.output<typeof clockingForm>) =>
    change(c, () => reminders.notifyOfClock(c.get('user'), date, attendance.clock(me(c), date, clocking)))

  return (
    new Hono<RouteEnv>()
      .get('/attendanceNew/checkinRecord/getPersonalAttendanceRecord', c => {
        const days = requestedDays(c).map(day =>
          // Rest days get no working hours, since leave forms would count them.
          day.shiftType === 1 || !day.shiftVo
            ? day
            : { ...day, shiftVo: { ...day.shiftVo, shiftTimeVos: [] } },
        )
        return ok(c, days)
      })
      .get('/attendanceNew/checkinRecord/personalAttendanceStatistics', c => {
        const requested = query(c, statistics)
        if ('month' in requested) return ok(c, attendance.month(me(c), requested.month))
        return ok(c, { personalAttendanceRecordVos: attendance.days(me(c), requested, requested) })
      })
      .post('/attendanceNew/checkinRecord/addCheckinRecord', async c => {
        const { attendanceDate, detailsEditBo } = await body(c, firstClockingForm)
        return saveClocking(c, attendanceDate, detailsEditBo)
      })
      .post('/attendanceNew/checkinRecord/addOrupdSinglePunchRecord', async c => {
        const { checkinRecordId, ...clocking } = await body(c, laterClockingForm)
        return saveClocking(c, attendance.dayOf(me(c), checkinRecordId), clocking)
      })
      .get('/attendanceNew/checkinRecord/getComprehensiveRule/:date', c => {
        const { date } = validate(c.req.param(), z.object({ date: day }))
        return ok(c, attendance.ruleOn(me(c), date))
      })
      .get('/attendanceNew/checkinRecord/queryList', c => {
        const { attendanceDate } = query(c, listQuery({ attendanceDate: day }))
        const clocks = attendance.clocksOn(me(c), attendanceDate)
        return ok(c, clocks ? [clocks] : [])
      })
      .get('/attendance/clock/anyDay', c =>
        ok(c, shiftPoints.anyDay(c.get('user'), query(c, listQuery({ anyDay: day })).anyDay)),
      )
      .get('/attendance/clock/count', c =>
        ok(c, shiftPoints.month(c.get('user'), query(c, pointMonthQuery).monthStr)),
      )
      .get('/attendance/clock/monthExceptionCount', c => {
        const sums = attendance.month(me(c), query(c, pointMonthQuery).monthStr)
        const { lateCount: lateNum, earlyLeaveCount: earlyNum, missingCardCount: missNum } = sums
        return ok(c, { lateNum, earlyNum, missNum })
      })
      .post('/attendance/clock/record', async c => {
        const clocking = await body(c, pointClockingForm)
        const { date, ...point } = shiftPoints.findPoint(
          c.get('user'),
          clocking.attendanceType,
          clocking.timePart,
        )
        const { latitude, longitude, attendancePoint: location } = clocking
        return saveClocking(c, date, {
          ...point,
          ...fromBaidu({ latitude, longitude }),
          location,
          imageUrl: '',
        })
      })
      // The app sends GET, although this changes data.
      .get('/attendance/clock/replaceRecord', c => {
        const card = query(c, makeupForm)
        const create = () => shiftPoints.requestMakeupCard(c.get('user'), card)
        return change(c, create, {
          onResubmit: saved => approvalsOf(services).resubmit(c.get('user'), saved, create),
        })
      })
      .get('/attendanceNew/rule/findByUserId/:id', c => ok(c, makeupRule))
      .get('/attendanceNew/rule/attendanceRecordManager', c =>
        ok(c, attendance.makeupCardsOfMonth(me(c), query(c, month).month)),
      )
      .get('/attendanceNew/adLeaveRule/getEmployeeReservedLeave', c => {
        const { year } = query(c, listQuery({ year: z.string().length(4).optional() }))
        return ok(c, { data: { list: [attendance.balance(me(c), year)], total: 1 } })
      })
      .get('/attendanceNew/adLeaveRule/list', c => {
        const { leaveType } = query(c, listQuery({ leaveType: z.coerce.number().optional() }))
        return ok(
          c,
          leaveRules.filter(rule => !leaveType || rule.leaveType === leaveType),
        )
      })
  )
}

export const companyMigrations = { 'attendance samples': seedAttendance }
