import { Hono, type Context } from 'hono'
import { z } from 'zod'
import { formatDate } from '../../src/app/dates'
import { listQuery, ok, query, Refused } from '../answers'
import { Attendance } from '../attendance/attendance'
import { leaveRules, makeupRule } from '../attendance/rules'
import type { CompanyEnv, Services } from '../services'

const isDay = (text: string) => /^\d{4}-\d\d-\d\d$/.test(text) && formatDate(text, 'YYYY-MM-DD') === text
const day = z.string().refine(isDay)
const period = listQuery({ STime: day, etiem: day })
const month = listQuery({ month: z.string().regex(/^\d{4}-(0\d|1[0-2])$/) })

/** Everyone sees their own attendance only, whoever the request names. */
const me = (c: Context<CompanyEnv>) => c.get('user').userId

export function routes(services: Services) {
  const attendance = new Attendance(services)

  /** What the forms of approvals ask: what waits for a decision counts too, or a day could be asked for twice. */
  function askedDays(c: Context<CompanyEnv>) {
    const { STime: from, etiem: to } = query(c, period)
    return attendance.days(me(c), { from, to }, { waiting: true })
  }

  return new Hono<CompanyEnv>()
    .get('/attendanceNew/checkinRecord/getPersonalAttendanceRecord', c => {
      const days = askedDays(c).map(day =>
        // The hours of a rest day would be charged to a leave.
        day.shiftType === 1 || !day.shiftVo ? day : { ...day, shiftVo: { ...day.shiftVo, shiftTimeVos: [] } },
      )
      return ok(c, days)
    })
    .get('/attendanceNew/checkinRecord/personalAttendanceStatistics', c =>
      ok(c, { personalAttendanceRecordVos: askedDays(c) }),
    )
    .get('/attendanceNew/checkinRecord/getComprehensiveRule/:date', c => {
      const date = c.req.param('date')
      if (!isDay(date)) throw new Refused('日期填写有误，请修改后重试')
      return ok(c, attendance.ruleOn(me(c), date))
    })
    .get('/attendanceNew/checkinRecord/queryList', c => {
      const { attendanceDate } = query(c, listQuery({ attendanceDate: day }))
      const clocks = attendance.clocksOn(me(c), attendanceDate)
      return ok(c, clocks ? [clocks] : [])
    })
    .get('/attendanceNew/rule/findByUserId/:id', c => ok(c, makeupRule))
    .get('/attendanceNew/rule/attendanceRecordManager', c => {
      const cards = attendance.makeupsIn(me(c), query(c, month).month)
      return ok(
        c,
        cards.map(({ id, AdMakeupCardRecord }) => ({ workflowId: id, ...AdMakeupCardRecord })),
      )
    })
    .get('/attendanceNew/adLeaveRule/getEmployeeReservedLeave', c =>
      ok(c, { data: { list: [attendance.balance(me(c))], total: 1 } }),
    )
    .get('/attendanceNew/adLeaveRule/list', c => {
      const { leaveType } = query(c, listQuery({ leaveType: z.coerce.number().optional() }))
      return ok(
        c,
        leaveRules.filter(rule => !leaveType || rule.leaveType === leaveType),
      )
    })
}
