import type { AnyDay, ClockInVo, DaySummary } from './records/shiftPoints'
import { get, post, request } from './request'

/** Requests of the old attendance pages. Months are "YYYY-MM". */
export const getAnyDay = (anyDay: string) => get<AnyDay | null>('/attendance/clock/anyDay', { anyDay })
export const getMonthDays = (monthStr: string) => get<DaySummary[]>('/attendance/clock/count', { monthStr })
export const getMonthExceptions = (monthStr: string) =>
  get<{ lateNum?: number; earlyNum?: number; missNum?: number }>('/attendance/clock/monthExceptionCount', {
    monthStr,
  })
export const recordClock = (clock: ClockInVo) => post('/attendance/clock/record', clock)
/** Asks to add a missed clock-in or clock-out. Returns the approval's id. `fileUrl`: paths, joined by ",". */
export const replaceRecord = (card: { remark: string; fileUrl: string; id: string }) =>
  request<string>({ url: '/attendance/clock/replaceRecord', data: card, writes: true })
