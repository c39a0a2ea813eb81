import type { CardRule, CheckinRecordDetailsHis, CheckinRecordVo } from '@/api/records/attendance'
import { timeToDate } from '@/app/dates'
import { listSplit } from '@/app/shiftTimes'
import { ClockInItemForm, type MakeupCardRecord } from '../rules/records'

/** The clocks of a day with its shift. A day on which nobody clocked has the shift alone. */
export type DayCard = Partial<Pick<CheckinRecordVo, 'shiftId' | 'shiftVo' | 'checkinRecordDetailsVos'>>

/** The first on/off pair of the day that lacks a clock. */
export function openPair({ shiftId, shiftVo, checkinRecordDetailsVos = [] }: DayCard) {
  if (!shiftId || !shiftVo) return
  const missing = listSplit(shiftVo.shiftTimeVos).find(
    point =>
      !checkinRecordDetailsVos.some(
        clock => clock.checkinType === point.checkinType && clock.commuteTimes === point.serialNumber,
      ),
  )
  return missing?.serialNumber
}

/** The latest clocks of an on/off pair, and something in the place of each that is missing. */
export function clocksOf(
  { checkinRecordDetailsVos = [] }: DayCard,
  pair: number | '',
): (CheckinRecordDetailsHis | ClockInItemForm)[] {
  const clocks = checkinRecordDetailsVos
    .flatMap(({ checkinRecordDetailsHis }) => checkinRecordDetailsHis.at(-1) ?? [])
    .filter(({ commuteTimes }) => commuteTimes === pair)
    .sort((one, other) => one.checkinTime.localeCompare(other.checkinTime))
  if (clocks.length > 1) return clocks
  return ([1, 2] as const).map(
    type => clocks.find(({ checkinType }) => checkinType === type) ?? new ClockInItemForm(type),
  )
}

const day = 24 * 3600_000

/** Why a card can't be asked for at that time; `made` is the number of cards of the month. */
export function timeProblem(
  { attendanceDate, makeupCardTime }: Pick<MakeupCardRecord, 'attendanceDate' | 'makeupCardTime'>,
  rule: CardRule | null | undefined,
  made: number,
  now: number,
) {
  if (!makeupCardTime) return '请选择考勤时间'
  if (!rule?.reissueCardRuleId) return ''
  const most = rule.quantityRequested || 0
  if (rule.isMandatory && made >= most) return `当月申请补卡次数已超过${most}次`
  if (!attendanceDate) return '请选择考勤日期'
  const days = rule.reissueCardTimeLimit || 0
  const age = now - timeToDate(`${attendanceDate} ${makeupCardTime}`)!.getTime()
  return age >= days * day ? `补卡申请时间已超过${days}天` : ''
}
