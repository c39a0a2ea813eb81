import type { MakeupCardRecord } from '../../src/api/records/approvals'
import type { ShiftPair } from '../../src/api/records/attendance'
import type { SessionUser } from '../../src/api/records/session'
import { timeToDate } from '../../src/app/dates'
import { isDateRange } from '../../src/components/approvals/rules/hours'
import { leaveTypeList, type BuiltInKey } from '../../src/components/approvals/rules/records'
import { Refused } from '../answers'
import type { Attendance } from '../attendance/attendance'
import { leaveRules, makeupRule } from '../attendance/rules'
import type { NewApproval } from './requests'
import type { Approval, BuiltIn, BuiltInName } from './store'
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
export function builtInOf(key: BuiltInKey, asked: NewApproval, context: Context): Kept {
  switch (key) {
    case 'leaveInfoEditBo':
      return leave(given(asked[key]), context)
    case 'outingRecordEditBo': {
      const outing = inOrder(given(asked[key]))
      checkLength(outing)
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

function checkLength({ duration }: { duration: number }) {
  if (duration <= 0) throw new Refused('时长小于0')
}

function leave(
  form: NonNullable<NewApproval['leaveInfoEditBo']>,
  { sponsor, template, attendance }: Context,
) {
  const { leaveInfoDetailEditBos, ...record } = inOrder(form)
  const { userId } = sponsor
  const leaveType = template.workflowSubtype
  checkLength(record)
  const days = attendance.days(
    userId,
    { from: record.stime.slice(0, 10), to: record.etime.slice(0, 10) },
    { waiting: true },
  )
  if (days.some(({ leaveInfoDetailVos }) => leaveInfoDetailVos.length))
    throw new Refused('当前时间段已有请假信息')
  const { isLimit, isProve } = leaveRules.find(rule => rule.leaveType === leaveType) ?? {}
  if (isProve && !record.attachment) throw new Refused('请上传附件')
  const balance = leaveTypeList.find(({ value }) => value === leaveType)?.key
  if (isLimit && balance && record.duration > attendance.balance(userId)[balance])
    throw new Refused('假期余额不足！')
  const details = leaveInfoDetailEditBos.map(day => ({ ...day, leaveType, userId }))
  return kept('AdLeaveInfo', { ...record, leaveType, details })
}

function overtime(form: NonNullable<NewApproval['overtimeRecordEditBo']>, { sponsor, attendance }: Context) {
  const { detailEditBos, ...record } = inOrder(form)
  const dates = detailEditBos.map(({ overtimeDate }) => overtimeDate).sort()
  const period = { from: dates[0], to: dates.at(-1)! }
  const earlier = attendance
    .days(sponsor.userId, period, { waiting: true })
    .flatMap(day => day.overtimeRecordDetailVos)
  const meets = (one: { stime: string; etime: string }, other: { stime: string; etime: string }) =>
    isDateRange(one.stime, one.etime, other.stime) || isDateRange(other.stime, other.etime, one.stime)
  if (detailEditBos.some(day => earlier.some(other => meets(inOrder(day), other))))
    throw new Refused('已于之前申请加班时间重叠')
  const details = detailEditBos.map(day => ({
    ...day,
    shiftTimeVos: day.shiftTimeVos as unknown as ShiftPair[],
  }))
  return kept('AdOvertimeRecord', { ...record, details }, { stime: period.from, etime: period.to })
}

function makeup(form: MakeupCardRecord, { sponsor, attendance, now }: Context) {
  const { quantityRequested, reissueCardTimeLimit } = makeupRule
  const asked = attendance.makeupsIn(sponsor.userId, form.attendanceDate.slice(0, 7)).length
  if (asked >= quantityRequested) throw new Refused(`当月申请补卡次数已超过${quantityRequested}次`)
  const age = now - timeToDate(form.makeupCardTime)!.getTime()
  if (age >= reissueCardTimeLimit * 24 * 3600_000)
    throw new Refused(`补卡申请时间已超过${reissueCardTimeLimit}天`)
  const { attendanceDate } = form
  return kept('AdMakeupCardRecord', form, { stime: attendanceDate, etime: attendanceDate })
}
