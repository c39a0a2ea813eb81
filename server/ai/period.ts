import { dateOf, timeToDate, dateFormats } from '../../src/app/formatting/dates'
import type { SummaryForm } from '../../src/api/records/ai'

const dayLength = 24 * 3600_000

/**
 * Returns the period of a summary. `to` is exclusive, and weeks begin on Monday. Without a start or end day, that
 * side is open.
 */
export function summaryPeriod(
  { type, startTime, endTime }: Pick<SummaryForm, 'type' | 'startTime' | 'endTime'>,
  now: number,
): [from: number, to: number] {
  const today = new Date(now)
  today.setHours(0, 0, 0, 0)
  if (type === 4) {
    const end = timeToDate(endTime)
    // `dayLength` would be wrong when the clocks change: these days have 23 or 25 hours.
    end?.setDate(end.getDate() + 1)
    return [timeToDate(startTime)?.getTime() ?? 0, end?.getTime() ?? now + dayLength]
  }
  if (type === 2) today.setDate(today.getDate() - ((today.getDay() + 6) % 7))
  if (type === 3) today.setDate(1)
  return [today.getTime(), now + dayLength]
}

/** In ms since the epoch. `before` is exclusive. */
export interface Period {
  from: number
  before: number
}

const digits = ['', ...'一二三四五六七八九十', '十一', '十二']
const numberOf = (text: string) => Number(text) || digits.indexOf(text)
const yearsAway: Record<string, number> = { 前: -2, 去: -1, 今: 0, 明: 1, 后: 2 }
/** Returns a number of weeks or months from now: 1 for "下", 2 for "下下", -1 for "上". */
const stepsAway = (steps = '') => ({ 上: -1, 下: 1 })[steps[0]]! * steps.length || 0
/** "末" is the weekend, which begins on Saturday. */
const daysOfWeek = ['一', '二', '三', '四', '五', '六末', '日天']
const daysAway: Record<string, number> = { 大前: -3, 前: -2, 昨: -1, 今: 0, 明: 1, 后: 2, 大后: 3 }

/** Returns the start and end of a year, a month or a day. */
function rangeOf(year: number, month?: number, day?: string) {
  if (month === undefined) return [dateOf(year, 1, 1), dateOf(year + 1, 1, 1)]
  if (!day) return [dateOf(year, month, 1), dateOf(year, month + 1, 1)]
  return [dateOf(year, month, Number(day)), dateOf(year, month, Number(day) + 1)]
}

type Today = ReturnType<typeof dateFormats>

/**
 * Returns the month for a day such as "3号": the current one, unless it is too short or the day is three weeks away.
 * On the 30th, "3号" is in the next month.
 */
function closestMonth(day: number, { yy, M, d }: Today) {
  const months = [M, M - 1, M + 1].filter(month => dateFormats(dateOf(yy, month, day)).d === day)
  const distance = (month: number) => Math.abs(dateOf(yy, month, day).getTime() - dateOf(yy, M, d).getTime())
  return months.find(month => distance(month) < 21 * dayLength) ?? months.at(-1)!
}

const monthPattern = /(\d{1,2}|十[一二]?|[一二三四五六七八九])月(?:份|(\d{1,2})[日号])?/.source
/** "3号楼", "12号线" and "3日内" are no dates. */
const dayOfMonthPattern = /(?<![\w.第])([12]?\d|3[01])[日号](?!会议室|[楼栋院厅门桌机仓库店线内])/.source
const periodPatterns: [pattern: RegExp, toRange: (parts: string[], today: Today) => Date[]][] = [
  [/下一?次/, (_, { timeStamp, yy, M, d }) => [new Date(timeStamp), dateOf(yy + 1, M, d)]],
  [
    new RegExp(`(\\d{4}|[前去今明后])年(?!度)(?:${monthPattern})?`),
    ([, year, month, day], { yy }) =>
      rangeOf(Number(year) || yy + yearsAway[year], month ? numberOf(month) : undefined, day),
  ],
  [
    new RegExp(monthPattern),
    // In December, "1月" is in the next year.
    ([, month, day], { yy, M }) => rangeOf(yy - Math.round((numberOf(month) - M) / 12), numberOf(month), day),
  ],
  [
    /(上{1,2}|下{1,2}|[这本])个?月(?:(\d{1,2})[日号])?/,
    ([, step, day], { yy, M }) => rangeOf(yy, M + stepsAway(step), day),
  ],
  [
    new RegExp(dayOfMonthPattern),
    ([, day], today) => rangeOf(today.yy, closestMonth(Number(day), today), day),
  ],
  [
    // Weeks begin on Monday. "每周一" and "一周一次" name no day, "周会" and "周报" no week.
    /(?<![每一两几\d])(?:(上{1,2}|下{1,2}|[这本])个?(?:周|星期|礼拜)([一二三四五六天末]|日(?!报))?|(?:周|星期|礼拜)([一二三四五六天末]|日(?!报)))/,
    ([, step, dayOfWeek, day = dayOfWeek], { yy, M, d, week }) => {
      const monday = d - ((week + 6) % 7) + 7 * stepsAway(step)
      const first = monday + (day ? daysOfWeek.findIndex(signs => signs.includes(day)) : 0)
      const length = day === '末' ? 2 : day ? 1 : 7
      return [dateOf(yy, M, first), dateOf(yy, M, first + length)]
    },
  ],
  [
    /(大?[前后](?=天)|[昨今明](?=[天日早晚]))./,
    ([, day], { yy, M, d }) => [0, 1].map(end => dateOf(yy, M, d + daysAway[day] + end)),
  ],
]

function readPeriod(text: string, now: number) {
  for (const [pattern, toRange] of periodPatterns) {
    const parts = pattern.exec(text)
    if (!parts) continue
    const [from, before] = toRange(parts, dateFormats(now)).map(Number)
    return { from, before, said: parts[0] }
  }
}

const anyPeriod = periodPatterns.map(([pattern]) => pattern.source).join('|')
const spanPattern = new RegExp(`(?<first>${anyPeriod})\\s*[到至~-]\\s*(?<last>${anyPeriod})`)

/** Reads "25号到28号". The last day is read as if the first one were today, except for days such as "下周三". */
function readSpan(text: string, now: number) {
  const { 0: said, groups } = spanPattern.exec(text) ?? { 0: '' }
  if (!groups) return
  const { from } = readPeriod(groups.first, now)!
  const { before } = readPeriod(groups.last, /^[上下这本大前昨今明后]/.test(groups.last) ? now : from)!
  return from < before ? { from, before, said } : undefined
}

/** Returns the period that a question names, such as "明天", "下周三" or "明年1月", and the rest of the question. */
export function parsePeriod(question: string, now: number): { period?: Period; rest: string } {
  // "25-28号" is short for "25号-28号".
  const text = question.replace(new RegExp(`(\\d)(?=[到至~-]${dayOfMonthPattern})`), '$1号')
  const match = readSpan(text, now) ?? readPeriod(text, now)
  if (!match) return { rest: question }
  const { said, ...period } = match
  return { period, rest: text.replace(said, ' ').replace(/安排|日程|[上中下]午|早上|晚上/g, ' ') }
}
