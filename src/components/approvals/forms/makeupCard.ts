import type {
  RequestedMakeupCard,
  CardRule,
  CheckinRecordDetailsHis,
  CheckinRecordVo,
  PersonalAttendanceRecordVo,
} from '@/api/records/attendance'
import { addDays, hour, toTimestamp } from '@/app/formatting/dateMath'
import { clockPointsOf } from '@/app/formatting/shiftTimes'
import { ClockInItemForm, type MakeupCardRecord } from '../rules/records'

export type DayClocks = Partial<Pick<CheckinRecordVo, 'shiftId' | 'shiftVo' | 'checkinRecordDetailsVos'>>

/** Number of the first clock-in and clock-out pair that isn't complete. */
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

/** Returns the latest records of a clock-in and clock-out pair, with placeholders for missing ones. */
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

type WorkTimes = Pick<PersonalAttendanceRecordVo, 'shiftVo' | 'overtimeEnd'>

/**
 * Returns the date and time of a missed clock-in or clock-out. Night shifts and overtime may end on the next day, so
 * the date is the one closer to the scheduled time.
 */
export function cardDateTime(
  { attendanceDate: date = '', makeupCardTime, checkinType, commuteTimes }: Card,
  { shiftVo, overtimeEnd }: WorkTimes,
) {
  const points = clockPointsOf(shiftVo?.shiftTimeVos ?? [], { date })
  const point = points.find(point => point.checkinType === checkinType && point.serialNumber === commuteTimes)
  const scheduledAt = toTimestamp(point?.clockInTime)
  const latestAt = toTimestamp((point === points.at(-1) && overtimeEnd) || point?.clockInTime)
  const [first, next] = [0, 1].map(days => `${addDays(date, days)} ${makeupCardTime}`)
  const distance = (text: string) =>
    Math.max(scheduledAt - toTimestamp(text), toTimestamp(text) - latestAt, 0)
  return distance(next) < distance(first) ? next : first
}

/** Data to check a makeup card: the day's shift, the rule for makeup cards, and the month's requests. */
export interface MakeupCardContext extends WorkTimes {
  rule?: CardRule | null
  cards: readonly Pick<RequestedMakeupCard, 'attendanceDate' | 'checkinType' | 'commuteTimes'>[]
}

/** Returns why a missed clock-in or clock-out can't be added, or an empty text. */
export function makeupCardProblem(card: Card, { rule, cards, ...day }: MakeupCardContext, now: number) {
  const { attendanceDate, makeupCardTime, checkinType, commuteTimes } = card
  if (!makeupCardTime) return '请选择考勤时间'
  const maxCards = rule?.quantityRequested || 0
  const isRequested = cards.some(
    other =>
      other.attendanceDate === attendanceDate &&
      other.checkinType === checkinType &&
      other.commuteTimes === commuteTimes,
  )
  if (isRequested) return '该班次已申请补卡'
  if (rule?.reissueCardRuleId && rule.isMandatory && cards.length >= maxCards)
    return `当月申请补卡次数已超过${maxCards}次`
  if (!attendanceDate) return rule?.reissueCardRuleId ? '请选择考勤日期' : ''
  const age = now - toTimestamp(cardDateTime(card, day))
  if (age < 0) return '补卡时间还没有到'
  const days = rule?.reissueCardTimeLimit || 0
  return rule?.reissueCardRuleId && age >= days * 24 * hour ? `补卡申请时间已超过${days}天` : ''
}
