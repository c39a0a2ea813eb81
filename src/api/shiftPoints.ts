import type { AnyDay, ClockInVo, DaySummary } from './records/shiftPoints'
import { get, post, request } from './request'

/** The earlier pages of attendance. Months are "YYYY-MM". */
export const getAnyDay = (anyDay: string) => get<AnyDay | null>('/attendance/clock/anyDay', { anyDay })
export const getMonthDays = (monthStr: string) => get<DaySummary[]>('/attendance/clock/count', { monthStr })
export const getMonthExceptions = (monthStr: string) =>
  get<{ lateNum?: number; earlyNum?: number; missNum?: number }>('/attendance/clock/monthExceptionCount', {
    monthStr,
  })
export const recordClock = (clock: ClockInVo) => post('/attendance/clock/record', clock)
/** Asks for a makeup card and yields the id of its approval; `fileUrl` are the attachments' paths, joined by ",". */
export const replaceRecord = (card: { remark: string; fileUrl: string; id: string }) =>
  request<string>({ url: '/attendance/clock/replaceRecord', data: card, writes: true })
