import { formatDate, getDate, getTime, dateFormats } from '@/app/formatting/dates'
import { toTimestamp } from '@/app/formatting/dateMath'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** Formats a time as people say it: "5分钟前", "昨天 09:05", "3月7日". Invalid values are returned unchanged. */
export function relativeTime(time: string | number, now: number) {
  const { timeStamp, yy, zhMd } = dateFormats(time)
  if (Number.isNaN(timeStamp)) return String(time)
  const passed = now - timeStamp
  if (passed < minute) return '刚刚'
  if (passed < hour) return `${Math.floor(passed / minute)}分钟前`
  if (passed < day) return `${Math.floor(passed / hour)}小时前`
  // Rounded, since a day on which the clocks change is an hour longer or shorter.
  const days = Math.round((toTimestamp(getDate(now)) - toTimestamp(getDate(timeStamp))) / day)
  if (days === 1) return `昨天 ${getTime(time)}`
  if (days < 7) return `${days}天前`
  return formatDate(now, 'YYYY') === formatDate(time, 'YYYY') ? zhMd : `${yy}年${zhMd}`
}
