import { dateOf, timeToDate, dateFormats } from '../../src/app/dates'
import type { SummaryForm } from '../../src/api/records/ai'

const day = 24 * 3600_000

/** From which moment until before which other. Weeks begin on Monday; a missing day leaves its side open. */
export function periodOf(
  { type, startTime, endTime }: Pick<SummaryForm, 'type' | 'startTime' | 'endTime'>,
  now: number,
): [from: number, to: number] {
  const today = new Date(now)
  today.setHours(0, 0, 0, 0)
  if (type === 4) {
    const end = timeToDate(endTime)
    // A day of the clock change has 23 or 25 hours.
    end?.setDate(end.getDate() + 1)
    return [timeToDate(startTime)?.getTime() ?? 0, end?.getTime() ?? now + day]
  }
  if (type === 2) today.setDate(today.getDate() - ((today.getDay() + 6) % 7))
  if (type === 3) today.setDate(1)
  return [today.getTime(), now + day]
}

/** From which moment until before which other. */
export interface Period {
  from: number
  before: number
}

const digits = ['', ...'一二三四五六七八九十', '十一', '十二']
const numberOf = (text: string) => Number(text) || digits.indexOf(text)
const yearsAway: Record<string, number> = { 前: -2, 去: -1, 今: 0, 明: 1, 后: 2 }
/** "下" is the next one, "下下" the one after it. */
const stepsAway = (steps = '') => ({ 上: -1, 下: 1 })[steps[0]]! * steps.length || 0
/** A weekend begins on Saturday. */
const daysOfWeek = ['一', '二', '三', '四', '五', '六末', '日天']
const daysAway: Record<string, number> = { 大前: -3, 前: -2, 昨: -1, 今: 0, 明: 1, 后: 2, 大后: 3 }

/** A year, or a month or a day of it. */
function datesOf(year: number, month?: string, day?: string) {
  if (!month) return [dateOf(year, 1, 1), dateOf(year + 1, 1, 1)]
  const number = numberOf(month)
  if (!day) return [dateOf(year, number, 1), dateOf(year, number + 1, 1)]
  return [dateOf(year, number, Number(day)), dateOf(year, number, Number(day) + 1)]
}

const date = /(\d{1,2}|十[一二]?|[一二三四五六七八九])月(?:份|(\d{1,2})[日号])?/.source
type Today = ReturnType<typeof dateFormats>
const readers: [words: RegExp, read: (parts: string[], today: Today) => Date[]][] = [
  [/下一?次/, (_, { timeStamp, yy, M, d }) => [new Date(timeStamp), dateOf(yy + 1, M, d)]],
  [
    new RegExp(`(\\d{4}|[前去今明后])年(?!度)(?:${date})?`),
    ([, year, month, day], { yy }) => datesOf(Number(year) || yy + yearsAway[year], month, day),
  ],
  [
    new RegExp(date),
    // In December the next January is meant.
    ([, month, day], { yy, M }) => datesOf(yy - Math.round((numberOf(month) - M) / 12), month, day),
  ],
  [
    /(上{1,2}|下{1,2}|[这本])个?月/,
    ([, step], { yy, M }) => [0, 1].map(end => dateOf(yy, M + stepsAway(step) + end, 1)),
  ],
  [
    // Weeks begin on Monday. "每周一" and "一周一次" name no day, "周会" and "周报" no week.
    /(?<![每一两几\d])(?:(上{1,2}|下{1,2}|[这本])个?(?:周|星期|礼拜)([一二三四五六日天末]?)|(?:周|星期|礼拜)([一二三四五六日天末]))/,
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

/** The period that a question names, as "明天", "下周三", "下个月" and "明年1月" do, and what else the question says. */
export function periodIn(question: string, now: number): { period?: Period; rest: string } {
  for (const [words, read] of readers) {
    const parts = words.exec(question)
    if (!parts) continue
    const [from, before] = read(parts, dateFormats(now)).map(Number)
    return { period: { from, before }, rest: question.replace(parts[0], ' ').replace(/安排|日程/g, ' ') }
  }
  return { rest: question }
}
