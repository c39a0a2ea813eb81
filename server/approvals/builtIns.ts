import type { MakeupCardRecord } from '../../src/api/records/approvals'
import type { ShiftPair } from '../../src/api/records/attendance'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, getTime } from '../../src/app/formatting/dates'
import { addDays } from '../../src/app/formatting/dateMath'
import { cardDateTime, makeupCardProblem } from '../../src/components/approvals/forms/makeupCard'
import {
  leaveHoursByDay,
  conflictsWithLeave,
  isInDateRange,
  leaveProblem,
  overtimeProblem,
} from '../../src/components/approvals/rules/hours'
import { leaveTypeList, toHours, type BuiltInKey } from '../../src/components/approvals/rules/records'
import { clockPoints } from '../../src/features/attendance/rules/points'
import { Refused } from '../http/responses'
import { matchesPoint, type Attendance } from '../attendance/attendance'
import { leaveRules, makeupRule } from '../attendance/rules'
import type { ApprovalForm } from './requests'
import type { Approval, BuiltIn, BuiltInName } from './approvalRecords'
import type { Template } from './templates'

interface Context {
  /** The record is always the sponsor's own. */
  sponsor: SessionUser
  template: Template
  attendance: Attendance
  now: number
}

type Kept = Pick<Approval, 'builtIn' | 'firstDay' | 'lastDay'> & BuiltIn

/** What a built-in form leaves in the approval, after the checks that the form makes too. */
export function checkBuiltInForm(key: BuiltInKey, asked: ApprovalForm, context: Context): Kept {
  switch (key) {
    case 'leaveInfoEditBo':
      return leave(given(asked[key]), context)
    case 'outingRecordEditBo': {
      const outing = inOrder(given(asked[key]))
      checkLength(outing)
      refuse(leaveProblem(inHours(outing), []))
      return kept('AdOutingRecord', { ...outing, outingPerson: context.sponsor.userId })
    }
    case 'businessTripRecordEditBo':
      return kept('AdBusinessTripRecord', inOrder(given(asked[key])))
    case 'overtimeRecordEditBo':
      return overtime(given(asked[key]), context)
    case 'makeupCardRecordEditBo':
      return makeup(given(asked[key]), context)
  }
}

function given<Form>(form: Form | undefined): Form {
  if (!form) throw new Refused('提交的内容有误，请返回后重试')
  return form
}

const kept = <Name extends BuiltInName>(
  builtIn: Name,
  record: NonNullable<BuiltIn[Name]>,
  { stime, etime } = record as { stime: string; etime: string },
): Kept => ({ builtIn, [builtIn]: record, firstDay: stime.slice(0, 10), lastDay: etime.slice(0, 10) })

function inOrder<Span extends { stime: string; etime: string }>(span: Span) {
  if (span.stime > span.etime) throw new Refused('开始时间大于结束时间')
  return span
}

function refuse(problem: string) {
  if (problem) throw new Refused(problem)
}

const inHours = <Timed extends { duration: number }>(timed: Timed) => ({
  ...timed,
  duration: toHours(timed.duration),
})

const areDistinct = (dates: string[]) => new Set(dates).size === dates.length

function checkLength({ duration }: { duration: number }) {
  if (duration <= 0) throw new Refused('时长小于0')
}

function leave(
  form: NonNullable<ApprovalForm['leaveInfoEditBo']>,
  { sponsor, template, attendance }: Context,
) {
  const { leaveInfoDetailEditBos, ...asked } = inOrder(form)
  const { userId } = sponsor
  const leaveType = template.workflowSubtype
  const minutes = leaveInfoDetailEditBos.map(({ duration }) => duration)
  // What the balance is charged is what the days come to.
  const record = minutes.length ? { ...asked, duration: minutes.reduce((sum, each) => sum + each) } : asked
  checkLength(record)
  const entries = leaveInfoDetailEditBos.map(inHours)
  const isWithin = entries.every(({ stime, etime, leaveDate }) => {
    const dates = [0, -1].map(days => addDays(stime, days))
    return record.stime <= stime && stime <= etime && etime <= record.etime && dates.includes(leaveDate)
  })
  refuse(!isWithin || !areDistinct(entries.map(({ leaveDate }) => leaveDate)) ? '请假详情与请假时间不符' : '')
  refuse(leaveProblem(inHours(asked), entries))
  const days = attendance.days(
    userId,
    { from: addDays(record.stime, -1), to: record.etime.slice(0, 10) },
    { waiting: true },
  )
  refuse(conflictsWithLeave(days, record) ? '当前时间段已有请假信息' : '')
  const workDays = days.filter(({ shiftType }) => shiftType === 1)
  const isWhole = leaveHoursByDay(workDays, record.stime, record.etime, leaveType, userId).every(
    ({ leaveDate, duration }) => !duration || entries.some(entry => entry.leaveDate === leaveDate),
  )
  refuse(isWhole ? '' : '请假详情与请假时间不符')
  const { isLimit, isProve } = leaveRules.find(rule => rule.leaveType === leaveType) ?? {}
  if (isProve && !record.attachment) throw new Refused('请上传附件')
  const balance = leaveTypeList.find(({ value }) => value === leaveType)?.key
  const details = leaveInfoDetailEditBos.map(day => ({ ...day, leaveType, userId }))
  const [firstDay] = [record.stime, ...details.map(({ leaveDate }) => leaveDate)].sort()
  if (isLimit && balance && record.duration > attendance.balance(userId, firstDay.slice(0, 4))[balance])
    throw new Refused('假期余额不足！')
  return kept('AdLeaveInfo', { ...record, leaveType, details }, { stime: firstDay, etime: record.etime })
}

function overtime(form: NonNullable<ApprovalForm['overtimeRecordEditBo']>, { sponsor, attendance }: Context) {
  const { detailEditBos, ...record } = inOrder(form)
  const dates = detailEditBos.map(({ overtimeDate }) => overtimeDate).sort()
  const period = { from: dates[0], to: dates.at(-1)! }
  const isWithin =
    record.stime.slice(0, 10) <= period.from &&
    period.to <= record.etime.slice(0, 10) &&
    detailEditBos.every(({ stime, etime, overtimeDate }) =>
      [stime, etime].every(time => time.startsWith(overtimeDate)),
    )
  refuse(!isWithin || !areDistinct(dates) ? '加班详情与加班时间不符' : '')
  const days = attendance.days(
    sponsor.userId,
    { ...period, from: addDays(period.from, -1) },
    { waiting: true },
  )
  const entries = detailEditBos.map(inHours).map(day => ({
    ...day,
    stime: getTime(day.stime),
    etime: getTime(day.etime),
  }))
  refuse(overtimeProblem(inHours(record).duration, entries, days))
  const earlier = days.flatMap(day => day.overtimeRecordDetailVos)
  const meets = (one: { stime: string; etime: string }, other: { stime: string; etime: string }) =>
    isInDateRange(one.stime, one.etime, other.stime) || isInDateRange(other.stime, other.etime, one.stime)
  if (detailEditBos.some(day => earlier.some(other => meets(inOrder(day), other))))
    throw new Refused('已于之前申请加班时间重叠')
  const details = detailEditBos.map(day => ({
    ...day,
    shiftTimeVos: day.shiftTimeVos as unknown as ShiftPair[],
  }))
  return kept('AdOvertimeRecord', { ...record, details }, { stime: period.from, etime: period.to })
}

function makeup(form: MakeupCardRecord, { sponsor, attendance, now }: Context) {
  const { attendanceDate } = form
  const day = attendance.day(sponsor.userId, attendanceDate)
  refuse(
    clockPoints(day.shiftVo, attendanceDate).some(matchesPoint(form)) ? '' : '班次已有变化，请刷新后重试',
  )
  const cards = attendance.makeupCardsOfMonth(sponsor.userId, attendanceDate.slice(0, 7))
  const card = { ...form, makeupCardTime: getTime(form.makeupCardTime) }
  refuse(makeupCardProblem(card, { ...day, rule: makeupRule, cards }, now))
  const makeupCardTime = formatDate(cardDateTime(card, day))
  return kept(
    'AdMakeupCardRecord',
    { ...form, makeupCardTime },
    { stime: attendanceDate, etime: attendanceDate },
  )
}
