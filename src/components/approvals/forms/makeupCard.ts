import type {
  AskedCard,
  CardRule,
  CheckinRecordDetailsHis,
  CheckinRecordVo,
  PersonalAttendanceRecordVo,
} from '@/api/records/attendance'
import { addDays, hour, toTimestamp } from '@/app/formatting/dateMath'
import { clockPointsOf } from '@/app/formatting/shiftTimes'
import { ClockInItemForm, type MakeupCardRecord } from '../rules/records'

/** The clocks of a day with its shift. A day on which nobody clocked has the shift alone. */
export type DayClocks = Partial<Pick<CheckinRecordVo, 'shiftId' | 'shiftVo' | 'checkinRecordDetailsVos'>>

/** The first on/off pair of the day that lacks a clock. */
export function incompletePair({ shiftId, shiftVo, checkinRecordDetailsVos = [] }: DayClocks) {
  if (!shiftId || !shiftVo) return
  const missing = clockPointsOf(shiftVo.shiftTimeVos).find(
    point =>
      !checkinRecordDetailsVos.some(
        clock => clock.checkinType === point.checkinType && clock.commuteTimes === point.serialNumber,
      ),
  )
  return missing?.serialNumber
}

/** The latest clocks of an on/off pair, and something in the place of each that is missing. */
export function clocksOf(
  { checkinRecordDetailsVos = [] }: DayClocks,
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

type Card = Pick<MakeupCardRecord, 'attendanceDate' | 'makeupCardTime' | 'checkinType' | 'commuteTimes'>

/** The shift of a day, and until when overtime goes on after it. */
type Worked = Pick<PersonalAttendanceRecordVo, 'shiftVo' | 'overtimeEnd'>

/**
 * The moment that a card stands for: its time of day, at the date that brings it nearest to its clock point. The end of
 * a night shift is on the next, and so may be that of overtime.
 */
export function cardDateTime(
  { attendanceDate: date = '', makeupCardTime, checkinType, commuteTimes }: Card,
  { shiftVo, overtimeEnd }: Worked,
) {
  const points = clockPointsOf(shiftVo?.shiftTimeVos ?? [], { date })
  const point = points.find(point => point.checkinType === checkinType && point.serialNumber === commuteTimes)
  const due = toTimestamp(point?.clockInTime)
  const dueBy = toTimestamp((point === points.at(-1) && overtimeEnd) || point?.clockInTime)
  const [first, next] = [0, 1].map(days => `${addDays(date, days)} ${makeupCardTime}`)
  const away = (text: string) => Math.max(due - toTimestamp(text), toTimestamp(text) - dueBy, 0)
  return away(next) < away(first) ? next : first
}

/** What a card is judged by: its day, the user's rule, and the cards they have asked for in that month. */
export interface CardTerms extends Worked {
  rule?: CardRule | null
  cards: readonly Pick<AskedCard, 'attendanceDate' | 'checkinType' | 'commuteTimes'>[]
}

/** Why a card can't be asked for at that time of day. */
export function makeupCardProblem(card: Card, { rule, cards, ...day }: CardTerms, now: number) {
  const { attendanceDate, makeupCardTime, checkinType, commuteTimes } = card
  if (!makeupCardTime) return '请选择考勤时间'
  const most = rule?.quantityRequested || 0
  const isAsked = cards.some(
    other =>
      other.attendanceDate === attendanceDate &&
      other.checkinType === checkinType &&
      other.commuteTimes === commuteTimes,
  )
  if (isAsked) return '该班次已申请补卡'
  if (rule?.reissueCardRuleId && rule.isMandatory && cards.length >= most)
    return `当月申请补卡次数已超过${most}次`
  if (!attendanceDate) return rule?.reissueCardRuleId ? '请选择考勤日期' : ''
  const age = now - toTimestamp(cardDateTime(card, day))
  if (age < 0) return '补卡时间还没有到'
  const days = rule?.reissueCardTimeLimit || 0
  return rule?.reissueCardRuleId && age >= days * 24 * hour ? `补卡申请时间已超过${days}天` : ''
}
