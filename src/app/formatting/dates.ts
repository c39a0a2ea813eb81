/** A point in time: a date, a timestamp in ms, or a text such as "2025-03-05 08:07:09" in the company's time zone. */
export type Moment = Date | number | string

const hour = 3600_000
const day = 24 * hour

/** Offset of the company's time zone from UTC, in ms. Default: the time zone of this device. */
let companyOffset = (time: number) => -60_000 * new Date(time).getTimezoneOffset()
const phoneOffset = companyOffset

/** Sets the company's time zone. Business times use it, also on phones in another time zone. */
export function setCompanyTimeZone(timeZone?: string) {
  if (!timeZone) return void (companyOffset = phoneOffset)
  const parts = ['year', 'month', 'day', 'hour', 'minute'] as const
  const clock = new Intl.DateTimeFormat('en', {
    timeZone,
    hourCycle: 'h23',
    ...Object.fromEntries(parts.map(part => [part, 'numeric'])),
  })
  const quarter = 15 * 60_000
  /** Cached offsets, by the start of each quarter of an hour: clocks only change at these. */
  const offsets = new Map<number, number>()
  companyOffset = time => {
    const start = Math.floor(time / quarter) * quarter
    const offset = offsets.get(start)
    if (offset !== undefined || Number.isNaN(start)) return offset ?? NaN
    const clockParts = Object.fromEntries(
      clock.formatToParts(start).map(({ type, value }) => [type, Number(value)]),
    )
    const [year, month, date, hour, minute] = parts.map(part => clockParts[part])
    const newOffset = Date.UTC(year, month - 1, date, hour, minute) - start
    offsets.set(start, newOffset)
    return newOffset
  }
}

/** Shifts a time so that formatting it shows the phone's time zone instead of the company's, as in chats. */
export const toPhoneClock = (moment: Date | number) => {
  const time = Number(moment)
  return time + phoneOffset(time) - companyOffset(time)
}

/** Reads the UTC parts of a date as the company's local time. UTC is used since it has no daylight saving time. */
function fromCompanyTime(date: Date) {
  const time = date.getTime()
  if (companyOffset !== phoneOffset) return new Date(time - companyOffset(time - companyOffset(time)))
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()]
  return new Date(year, month, day, 0, 0, 0, date.getTime() - Date.UTC(year, month, day))
}

/**
 * Creates a date from its parts in the company's time zone. Months begin with 1; day 0 is the last of the month
 * before.
 */
export const dateOf = (year: number, month: number, day: number, hour = 0, minute = 0) =>
  fromCompanyTime(new Date(Date.UTC(year, month - 1, day, hour, minute)))

export const padZero = (value: unknown, width = 2) => String(value).padStart(width, '0')

/**
 * Parses a time in the company's time zone. Only dates with "/" are read in the same way by all phones, and iPhones
 * don't understand months without a day, "24:00" or fractions of a second.
 */
export function timeToDate(text = '') {
  if (!text) return null
  const [, fraction = ''] = /:\d+(\.\d+)$/.exec(text) ?? []
  const withoutFraction = text.slice(0, text.length - fraction.length).replaceAll('-', '/')
  const date = new Date(`${withoutFraction.replace(/^\d+\/\d+$/, '$&/01').replace(' 24:00', ' 00:00')} GMT`)
  if (withoutFraction.includes(' 24:00')) date.setUTCDate(date.getUTCDate() + 1)
  if (fraction) date.setMilliseconds(1000 * Number(fraction))
  return fromCompanyTime(date)
}

function toDate(moment: Moment) {
  if (typeof moment !== 'string') return new Date(moment)
  if (/^\d{9,}$/.test(moment)) return new Date(Number(moment))
  return moment.includes('T') ? new Date(moment) : (timeToDate(moment) ?? new Date(NaN))
}

export type DateFormats = ReturnType<typeof dateFormats>

export function dateFormats(moment: Moment = new Date(), separator = '-') {
  const time = toDate(moment).getTime()
  // The UTC parts of this date are the company's local time.
  const date = new Date(time + companyOffset(time))
  const sign = separator || '-'
  const yy = date.getUTCFullYear()
  const MN = date.getUTCMonth()
  const d = date.getUTCDate()
  const h = date.getUTCHours()
  const m = date.getUTCMinutes()
  const M = MN + 1
  const [MM, dd, hh, mm, ss] = [M, d, h, m, date.getUTCSeconds()].map(part => padZero(part))
  const hhmm = `${hh}:${mm}`
  const yyMM = `${yy}${sign}${MM}`
  const yyMMdd = `${yyMM}${sign}${dd}`
  const zhyyMM = `${yy}年${MM}月`
  const zhYYMMdd = `${zhyyMM}${dd}日`
  const zhMMdd = `${MM}月${dd}日`
  const zhMd = `${M}月${d}日`
  const zhYMd = `${String(yy).slice(-2)}年${zhMd}`
  return {
    timeStamp: time,
    yy,
    M,
    MN,
    MM,
    d,
    dd,
    week: date.getUTCDay(),
    h,
    hh,
    m,
    mm,
    ss,
    q: padZero(Math.ceil(M / 3)),
    S: padZero(date.getUTCMilliseconds()),
    yyMM,
    yyMMdd,
    yyMMddHH: `${yyMMdd} ${hh}`,
    yyMMddHHmm: `${yyMMdd} ${hhmm}`,
    yyMMddHHmmss: `${yyMMdd} ${hhmm}:${ss}`,
    MMddHHmm: `${MM}${sign}${dd} ${hhmm}`,
    MMdd: `${MM}-${dd}`,
    hhmm,
    zhyyMM,
    zhYYMMdd,
    zhMMdd,
    zhMMddHHmm: `${zhMMdd} ${hhmm}`,
    zhddHHmm: `${dd}日 ${hhmm}`,
    zhyyMMddHHmm: `${zhYYMMdd} ${hhmm}`,
    zhyyMMddHHmmss: `${zhYYMMdd} ${hhmm}:${ss}`,
    zhYMd,
    zhMd,
    zhMdHHmm: `${zhMd} ${hhmm}`,
    zhyMdHHmm: `${zhYMd} ${hhmm}`,
    zhdHHmm: `${d}日 ${hhmm}`,
  }
}

/** Formats a date; an empty text if there is none. */
export function formatDate(moment?: Moment | null, pattern = 'YYYY-MM-DD HH:mm:ss') {
  if (moment === undefined || moment === null || moment === '') return ''
  const { timeStamp, yy, MM, dd, hh, mm, ss } = dateFormats(moment)
  if (Number.isNaN(timeStamp)) return ''
  const parts: Record<string, string> = { YYYY: padZero(yy, 4), MM, DD: dd, HH: hh, hh, mm, ss }
  return pattern.replace(/YYYY|MM|DD|HH|hh|mm|ss/g, part => parts[part])
}

/** Returns the day, with `withTime` also the time, or "--" without a date. */
export const dateOrDashes = (value?: Moment | null, withTime = false) =>
  (value && formatDate(value, withTime ? 'YYYY-MM-DD HH:mm:ss' : 'YYYY-MM-DD')) || '--'

export function weekdayOf(moment?: Moment | null) {
  const { week } = dateFormats(moment || new Date())
  return { label: `星期${'日一二三四五六'[week]}`, value: week || 7 }
}

/** Formats a duration in ms as days, hours, minutes and seconds. */
export function durationText(duration: number) {
  const remaining = Math.max(0, duration || 0)
  const floor = (value: number) => Math.floor(value)
  return `${floor(remaining / day)}天${floor((remaining % day) / hour)}时${floor((remaining % hour) / 60_000)}分${floor((remaining % 60_000) / 1000)}秒`
}

const sameDay = (one: Moment, other: Moment) => dateFormats(one).yyMMdd === dateFormats(other).yyMMdd

export const isToday = (moment: Moment, now: Moment = new Date()) => sameDay(moment, now)

/** Whether a time is on the day that was `days` ago. */
export function isBeforeDay(moment: Moment, days = 1, now: Moment = new Date()) {
  const { yy, M, d } = dateFormats(now)
  // Subtracts from the date, not from the time: days with a clock change have 23 or 25 hours.
  return sameDay(moment, dateOf(yy, M, d - days))
}

/** "08:07" */
export const getTime = (moment: Moment) => formatDate(moment, 'HH:mm')

/** "2025-03-05" */
export const getDate = (moment: Moment) => formatDate(moment, 'YYYY-MM-DD')

const getFullDate = (moment: Moment) => `${getDate(moment)} ${getTime(moment)}`

/** "3月5日", or "2023/3/5" in another year. */
export function dayLabel(moment: Moment, now: Moment = new Date()) {
  const { yy, M, d, zhMd } = dateFormats(moment)
  return yy === dateFormats(now).yy ? zhMd : `${yy}/${M}/${d}`
}

export function formatCommentTime(moment: Moment, now: Moment = new Date()) {
  if (isToday(moment, now)) return `今天 ${getTime(moment)}`
  if (isBeforeDay(moment, 1, now)) return `昨天 ${getTime(moment)}`
  return getFullDate(moment)
}
