/** A point in time: a date, milliseconds, or a text such as "2025-03-05 08:07:09" by the company's clocks. */
export type Moment = Date | number | string

const hour = 3600_000
const day = 24 * hour

/** How far the company's clocks are ahead of universal time, in milliseconds. Without it, those of this machine. */
let companyOffset = (time: number) => -60_000 * new Date(time).getTimezoneOffset()
const phoneOffset = companyOffset

/** Phones travel: the company's times stay those of its own clocks, whatever a phone's clock shows. */
export function setCompanyTimeZone(timeZone?: string) {
  if (!timeZone) return void (companyOffset = phoneOffset)
  const parts = ['year', 'month', 'day', 'hour', 'minute'] as const
  const clock = new Intl.DateTimeFormat('en', {
    timeZone,
    hourCycle: 'h23',
    ...Object.fromEntries(parts.map(part => [part, 'numeric'])),
  })
  const quarter = 15 * 60_000
  /** Clocks change at a full quarter of an hour. */
  const known = new Map<number, number>()
  companyOffset = time => {
    const start = Math.floor(time / quarter) * quarter
    const offset = known.get(start)
    if (offset !== undefined || Number.isNaN(start)) return offset ?? NaN
    const shown = Object.fromEntries(
      clock.formatToParts(start).map(({ type, value }) => [type, Number(value)]),
    )
    const [year, month, date, hour, minute] = parts.map(part => shown[part])
    const found = Date.UTC(year, month - 1, date, hour, minute) - start
    known.set(start, found)
    return found
  }
}

/** For chats and calls, which go by the phone's own clock: shown by the company's, it reads as the phone's. */
export const toPhoneClock = (moment: Date | number) => {
  const time = Number(moment)
  return time + phoneOffset(time) - companyOffset(time)
}

/** The moment at which the company's clocks show what a date says in universal time, which skips no hour. */
function whenClocksShow(date: Date) {
  const time = date.getTime()
  if (companyOffset !== phoneOffset) return new Date(time - companyOffset(time - companyOffset(time)))
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()]
  return new Date(year, month, day, 0, 0, 0, date.getTime() - Date.UTC(year, month, day))
}

/** A moment by its parts on the company's clocks. Months count from 1; day 0 is the last one of the month before. */
export const dateOf = (year: number, month: number, day: number, hour = 0, minute = 0) =>
  whenClocksShow(new Date(Date.UTC(year, month - 1, day, hour, minute)))

/** The value as text, padded on the left with "0". */
export const padZero = (value: unknown, width = 2) => String(value).padStart(width, '0')

/**
 * Texts with "-" are read as universal time by some phones, those with "/" as local time by all. iPhones know no month
 * without a day, no "24:00" and no parts of a second.
 */
export function timeToDate(text = '') {
  if (!text) return null
  const [, fraction = ''] = /:\d+(\.\d+)$/.exec(text) ?? []
  const whole = text.slice(0, text.length - fraction.length).replaceAll('-', '/')
  const date = new Date(`${whole.replace(/^\d+\/\d+$/, '$&/01').replace(' 24:00', ' 00:00')} GMT`)
  if (whole.includes(' 24:00')) date.setUTCDate(date.getUTCDate() + 1)
  if (fraction) date.setMilliseconds(1000 * Number(fraction))
  return whenClocksShow(date)
}

function toDate(moment: Moment) {
  if (typeof moment !== 'string') return new Date(moment)
  if (/^\d{9,}$/.test(moment)) return new Date(Number(moment))
  return moment.includes('T') ? new Date(moment) : (timeToDate(moment) ?? new Date(NaN))
}

/** The ready-made texts of one moment. */
export type DateFormats = ReturnType<typeof dateFormats>

export function dateFormats(moment: Moment = new Date(), separator = '-') {
  const time = toDate(moment).getTime()
  // Its parts in universal time are those that the clocks show.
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

/** A moment in the pattern's year, month, day, hour, minute and second. Nothing for a missing one. */
export function formatDate(moment?: Moment | null, pattern = 'YYYY-MM-DD HH:mm:ss') {
  if (moment === undefined || moment === null || moment === '') return ''
  const { timeStamp, yy, MM, dd, hh, mm, ss } = dateFormats(moment)
  if (Number.isNaN(timeStamp)) return ''
  const parts: Record<string, string> = { YYYY: padZero(yy, 4), MM, DD: dd, HH: hh, hh, mm, ss }
  return pattern.replace(/YYYY|MM|DD|HH|hh|mm|ss/g, part => parts[part])
}

/** The day, or with the flag the day and the time; "--" when there is none. */
export const dateOrDashes = (value?: Moment | null, withTime = false) =>
  (value && formatDate(value, withTime ? 'YYYY-MM-DD HH:mm:ss' : 'YYYY-MM-DD')) || '--'

export function weekdayOf(moment?: Moment | null) {
  const { week } = dateFormats(moment || new Date())
  return { label: `星期${'日一二三四五六'[week]}`, value: week || 7 }
}

/** A duration in milliseconds as days, hours, minutes and seconds. */
export function durationText(duration: number) {
  const left = Math.max(0, duration || 0)
  const whole = (value: number) => Math.floor(value)
  return `${whole(left / day)}天${whole((left % day) / hour)}时${whole((left % hour) / 60_000)}分${whole((left % 60_000) / 1000)}秒`
}

const sameDay = (one: Moment, other: Moment) => dateFormats(one).yyMMdd === dateFormats(other).yyMMdd

export const isToday = (moment: Moment, now: Moment = new Date()) => sameDay(moment, now)

/** Whether it was on the day `days` before today. */
export function isBeforeDay(moment: Moment, days = 1, now: Moment = new Date()) {
  const { yy, M, d } = dateFormats(now)
  // A day of the clock change has 23 or 25 hours.
  return sameDay(moment, dateOf(yy, M, d - days))
}

/** "08:07" */
export const getTime = (moment: Moment) => formatDate(moment, 'HH:mm')

/** "2025-03-05" */
export const getDate = (moment: Moment) => formatDate(moment, 'YYYY-MM-DD')

const getFullDate = (moment: Moment) => `${getDate(moment)} ${getTime(moment)}`

/** "3月5日", or "2023/3/5" for a day of another year. */
export function dayLabel(moment: Moment, now: Moment = new Date()) {
  const { yy, M, d, zhMd } = dateFormats(moment)
  return yy === dateFormats(now).yy ? zhMd : `${yy}/${M}/${d}`
}

export function formatCommentTime(moment: Moment, now: Moment = new Date()) {
  if (isToday(moment, now)) return `今天 ${getTime(moment)}`
  if (isBeforeDay(moment, 1, now)) return `昨天 ${getTime(moment)}`
  return getFullDate(moment)
}
