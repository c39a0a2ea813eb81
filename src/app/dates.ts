/** A point in time: a date, milliseconds, or a text such as "2025-03-05 08:07:09" in local time. */
export type Moment = Date | number | string

const hour = 3600_000
const day = 24 * hour

/** The value as text, padded on the left with "0". */
export const addZorro = (value: unknown, width = 2) => String(value).padStart(width, '0')

/**
 * Texts with "-" are read as universal time by some phones, those with "/" as local time by all. iPhones know no month
 * without a day, no "24:00" and no parts of a second.
 */
export function timeToDate(text = '') {
  if (!text) return null
  const [, fraction = ''] = /:\d+(\.\d+)$/.exec(text) ?? []
  const whole = text.slice(0, text.length - fraction.length).replaceAll('-', '/')
  const date = new Date(whole.replace(/^\d+\/\d+$/, '$&/01').replace(' 24:00', ' 00:00'))
  if (whole.includes(' 24:00')) date.setDate(date.getDate() + 1)
  if (fraction) date.setMilliseconds(1000 * Number(fraction))
  return date
}

function toDate(moment: Moment) {
  if (typeof moment !== 'string') return new Date(moment)
  if (/^\d{9,}$/.test(moment)) return new Date(Number(moment))
  return moment.includes('T') ? new Date(moment) : (timeToDate(moment) ?? new Date(NaN))
}

/** The ready-made texts of one moment. */
export type DateFormats = ReturnType<typeof transformDate>

export function transformDate(moment: Moment = new Date(), separator = '-') {
  const date = toDate(moment)
  const sign = separator || '-'
  const yy = date.getFullYear()
  const MN = date.getMonth()
  const d = date.getDate()
  const h = date.getHours()
  const m = date.getMinutes()
  const M = MN + 1
  const [MM, dd, hh, mm, ss] = [M, d, h, m, date.getSeconds()].map(part => addZorro(part))
  const hhmm = `${hh}:${mm}`
  const yyMM = `${yy}${sign}${MM}`
  const yyMMdd = `${yyMM}${sign}${dd}`
  const zhyyMM = `${yy}年${MM}月`
  const zhYYMMdd = `${zhyyMM}${dd}日`
  const zhMMdd = `${MM}月${dd}日`
  const zhMd = `${M}月${d}日`
  const zhYMd = `${String(yy).slice(-2)}年${zhMd}`
  return {
    timeStamp: date.getTime(),
    yy,
    M,
    MN,
    MM,
    d,
    dd,
    week: date.getDay(),
    h,
    hh,
    m,
    mm,
    ss,
    q: addZorro(Math.ceil(M / 3)),
    S: addZorro(date.getMilliseconds()),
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
  const { timeStamp, yy, MM, dd, hh, mm, ss } = transformDate(moment)
  if (Number.isNaN(timeStamp)) return ''
  const parts: Record<string, string> = { YYYY: addZorro(yy, 4), MM, DD: dd, HH: hh, hh, mm, ss }
  return pattern.replace(/YYYY|MM|DD|HH|hh|mm|ss/g, part => parts[part])
}

/** `formatDate` under the name that most pages use. */
export const timeForamt = formatDate

/** The day, or with the flag the day and the time; "--" when there is none. */
export const formatTimer = (value?: Moment | null, withTime = false) =>
  (value && formatDate(value, withTime ? 'YYYY-MM-DD HH:mm:ss' : 'YYYY-MM-DD')) || '--'

export function getWeek(moment?: Moment | null) {
  const week = toDate(moment || new Date()).getDay()
  return { label: `星期${'日一二三四五六'[week]}`, value: week || 7 }
}

/** A duration in milliseconds as days, hours, minutes and seconds. */
export function transformDay(duration: number) {
  const left = Math.max(0, duration || 0)
  const whole = (value: number) => Math.floor(value)
  return `${whole(left / day)}天${whole((left % day) / hour)}时${whole((left % hour) / 60_000)}分${whole((left % 60_000) / 1000)}秒`
}

const sameDay = (one: Moment, other: Moment) => toDate(one).toDateString() === toDate(other).toDateString()

export const isToday = (moment: Moment, now: Moment = new Date()) => sameDay(moment, now)

/** Whether it was on the day `days` before today. */
export function isBeforeDay(moment: Moment, days = 1, now: Moment = new Date()) {
  const then = toDate(now)
  // A day of the clock change has 23 or 25 hours.
  then.setDate(then.getDate() - days)
  return sameDay(moment, then)
}

/** "08:07" */
export const getTime = (moment: Moment) => formatDate(moment, 'HH:mm')

/** "2025-03-05" */
export const getDate = (moment: Moment) => formatDate(moment, 'YYYY-MM-DD')

export const getFullDate = (moment: Moment) => `${getDate(moment)} ${getTime(moment)}`

/** "3月5日", or "2023/3/5" for a day of another year. */
export function getDataZ(moment: Moment, now: Moment = new Date()) {
  const { yy, M, d, zhMd } = transformDate(moment)
  return yy === toDate(now).getFullYear() ? zhMd : `${yy}/${M}/${d}`
}

export function formatCommentTime(moment: Moment, now: Moment = new Date()) {
  if (isToday(moment, now)) return `今天 ${getTime(moment)}`
  if (isBeforeDay(moment, 1, now)) return `昨天 ${getTime(moment)}`
  return getFullDate(moment)
}
