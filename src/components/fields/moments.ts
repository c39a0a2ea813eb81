import { dateOf, dateFormats, type DateFormats } from '@/app/dates'

/** Year, month, day and, with a time, hour and minute. */
export type MomentParts = number[]
export type MomentMode = 'date' | 'datetime'

/** The name of a date text's shape, as `dateFormats` gives it. */
export type MomentFormat = keyof DateFormats

export const momentMode = (format: MomentFormat): MomentMode => (format === 'yyMMdd' ? 'date' : 'datetime')

export const momentText = (moment: string | number | null | undefined, format: MomentFormat) =>
  moment ? String(dateFormats(moment)[format]) : ''

export function partsOf(moment: number, mode: MomentMode = 'datetime'): MomentParts {
  const { yy, M, d, h, m } = dateFormats(moment)
  return mode === 'date' ? [yy, M, d] : [yy, M, d, h, m]
}

export const momentOf = ([year, month, day, hour = 0, minute = 0]: MomentParts) =>
  dateOf(year, month, day, hour, minute).getTime()

export const units = '年月日时分'

/** The choices of each wheel between two moments, and the nearest possible choice to the given one. */
export function momentColumns(chosen: MomentParts, min: number, max: number) {
  const [lowest, highest] = [partsOf(min), partsOf(max)]
  const parts: MomentParts = []
  let atLowest = true
  let atHighest = true
  const columns = chosen.map((value, index) => {
    const first = atLowest ? lowest[index] : index < 3 ? 1 : 0
    const last = atHighest
      ? highest[index]
      : [Infinity, 12, new Date(parts[0], parts[1], 0).getDate(), 23, 59][index]
    const nearest = Math.min(Math.max(value, first), last)
    parts.push(nearest)
    atLowest &&= nearest === first
    atHighest &&= nearest === last
    return Array.from({ length: last - first + 1 }, (_, place) => ({
      text: `${first + place}${units[index]}`,
      value: first + place,
    }))
  })
  return { parts, columns }
}
