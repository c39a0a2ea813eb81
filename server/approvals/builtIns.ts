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
  /** Owner of the record, also if the form names somebody else. */
  sponsor: SessionUser
  template: Template
  attendance: Attendance
  now: number
}

type BuiltInFields = Pick<Approval, 'builtIn' | 'firstDay' | 'lastDay'> & BuiltIn

/** Checks a built-in form, like phones do, and returns its record for the approval. */
export function checkBuiltInForm(key: BuiltInKey, form: ApprovalForm, context: Context): BuiltInFields {
  switch (key) {
    case 'leaveInfoEditBo':
      return checkLeave(requireForm(form[key]), context)
    case 'outingRecordEditBo': {
      const outing = checkOrder(requireForm(form[key]))
      checkDuration(outing)
      refuseIf(leaveProblem(withHours(outing), []))
      return toFields('AdOutingRecord', { ...outing, outingPerson: context.sponsor.userId })
    }
    case 'businessTripRecordEditBo':
      return toFields('AdBusinessTripRecord', checkOrder(requireForm(form[key])))
    case 'overtimeRecordEditBo':
      return checkOvertime(requireForm(form[key]), context)
    case 'makeupCardRecordEditBo':
      return checkMakeupCard(requireForm(form[key]), context)
  }
}

function requireForm<Form>(form: Form | undefined): Form {
  if (!form) throw new Refused('提交的内容有误，请返回后重试')
  return form
}

const toFields = <Name extends BuiltInName>(
  builtIn: Name,
  record: NonNullable<BuiltIn[Name]>,
  { stime, etime } = record as { stime: string; etime: string },
): BuiltInFields => ({
  builtIn,
  [builtIn]: record,
  firstDay: stime.slice(0, 10),
  lastDay: etime.slice(0, 10),
})

function checkOrder<Span extends { stime: string; etime: string }>(span: Span) {
  if (span.stime > span.etime) throw new Refused('开始时间大于结束时间')
  return span
}

function refuseIf(problem: string) {
  if (problem) throw new Refused(problem)
}

const withHours = <Timed extends { duration: number }>(timed: Timed) => ({
  ...timed,
  duration: toHours(timed.duration),
})

const areDistinct = (dates: string[]) => new Set(dates).size === dates.length

function checkDuration({ duration }: { duration: number }) {
  if (duration <= 0) throw new Refused('时长小于0')
}

function checkLeave(
  form: NonNullable<ApprovalForm['leaveInfoEditBo']>,
  { sponsor, template, attendance }: Context,
) {
  const { leaveInfoDetailEditBos, ...request } = checkOrder(form)
  const { userId } = sponsor
  const leaveType = template.workflowSubtype
  const minutes = leaveInfoDetailEditBos.map(({ duration }) => duration)
  // The total is added up here, since it is deducted from the leave balance.
  const record = minutes.length
    ? { ...request, duration: minutes.reduce((sum, each) => sum + each) }
    : request
  checkDuration(record)
  const entries = leaveInfoDetailEditBos.map(withHours)
  const isWithin = entries.every(({ stime, etime, leaveDate }) => {
    const dates = [0, -1].map(days => addDays(stime, days))
    return record.stime <= stime && stime <= etime && etime <= record.etime && dates.includes(leaveDate)
  })
  refuseIf(
    !isWithin || !areDistinct(entries.map(({ leaveDate }) => leaveDate)) ? '请假详情与请假时间不符' : '',
  )
  refuseIf(leaveProblem(withHours(request), entries))
  const days = attendance.days(
    userId,
    { from: addDays(record.stime, -1), to: record.etime.slice(0, 10) },
    { waiting: true },
  )
  refuseIf(conflictsWithLeave(days, record) ? '当前时间段已有请假信息' : '')
  const workDays = days.filter(({ shiftType }) => shiftType === 1)
  const isWhole = leaveHoursByDay(workDays, record.stime, record.etime, leaveType, userId).every(
    ({ leaveDate, duration }) => !duration || entries.some(entry => entry.leaveDate === leaveDate),
  )
  refuseIf(isWhole ? '' : '请假详情与请假时间不符')
  const { isLimit, isProve } = leaveRules.find(rule => rule.leaveType === leaveType) ?? {}
  if (isProve && !record.attachment) throw new Refused('请上传附件')
  const balance = leaveTypeList.find(({ value }) => value === leaveType)?.key
  const details = leaveInfoDetailEditBos.map(day => ({ ...day, leaveType, userId }))
  const [firstDay] = [record.stime, ...details.map(({ leaveDate }) => leaveDate)].sort()
  if (isLimit && balance && record.duration > attendance.balance(userId, firstDay.slice(0, 4))[balance])
    throw new Refused('假期余额不足！')
  return toFields('AdLeaveInfo', { ...record, leaveType, details }, { stime: firstDay, etime: record.etime })
}

function checkOvertime(
  form: NonNullable<ApprovalForm['overtimeRecordEditBo']>,
  { sponsor, attendance }: Context,
) {
  const { detailEditBos, ...record } = checkOrder(form)
  const dates = detailEditBos.map(({ overtimeDate }) => overtimeDate).sort()
  const period = { from: dates[0], to: dates.at(-1)! }
  const isWithin =
    record.stime.slice(0, 10) <= period.from &&
    period.to <= record.etime.slice(0, 10) &&
    detailEditBos.every(({ stime, etime, overtimeDate }) =>
      [stime, etime].every(time => time.startsWith(overtimeDate)),
    )
  refuseIf(!isWithin || !areDistinct(dates) ? '加班详情与加班时间不符' : '')
  const days = attendance.days(
    sponsor.userId,
    { ...period, from: addDays(period.from, -1) },
    { waiting: true },
  )
  const entries = detailEditBos.map(withHours).map(day => ({
    ...day,
    stime: getTime(day.stime),
    etime: getTime(day.etime),
  }))
  refuseIf(overtimeProblem(withHours(record).duration, entries, days))
  const existing = days.flatMap(day => day.overtimeRecordDetailVos)
  const overlaps = (one: { stime: string; etime: string }, other: { stime: string; etime: string }) =>
    isInDateRange(one.stime, one.etime, other.stime) || isInDateRange(other.stime, other.etime, one.stime)
  if (detailEditBos.some(day => existing.some(other => overlaps(checkOrder(day), other))))
    throw new Refused('已与之前申请加班时间重叠')
  const details = detailEditBos.map(day => ({
    ...day,
    shiftTimeVos: day.shiftTimeVos as unknown as ShiftPair[],
  }))
  return toFields('AdOvertimeRecord', { ...record, details }, { stime: period.from, etime: period.to })
}

function checkMakeupCard(form: MakeupCardRecord, { sponsor, attendance, now }: Context) {
  const { attendanceDate } = form
  const day = attendance.day(sponsor.userId, attendanceDate)
  refuseIf(
    clockPoints(day.shiftVo, attendanceDate).some(matchesPoint(form)) ? '' : '班次已有变化，请刷新后重试',
  )
  const cards = attendance.makeupCardsOfMonth(sponsor.userId, attendanceDate.slice(0, 7))
  const card = { ...form, makeupCardTime: getTime(form.makeupCardTime) }
  refuseIf(makeupCardProblem(card, { ...day, rule: makeupRule, cards }, now))
  const makeupCardTime = formatDate(cardDateTime(card, day))
  return toFields(
    'AdMakeupCardRecord',
    { ...form, makeupCardTime },
    { stime: attendanceDate, etime: attendanceDate },
  )
}
