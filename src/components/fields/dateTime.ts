import { dateOf, dateFormats, type DateFormats } from '@/app/formatting/dates'

/** Year, month and day; with a time also hour and minute. */
export type DateTimeParts = number[]
export type DateTimeMode = 'date' | 'datetime'

export type DateTimeFormat = keyof DateFormats

export const modeOfFormat = (format: DateTimeFormat): DateTimeMode =>
  format === 'yyMMdd' ? 'date' : 'datetime'

export const dateTimeText = (moment: string | number | null | undefined, format: DateTimeFormat) =>
  moment ? String(dateFormats(moment)[format]) : ''

export function toDateTimeParts(moment: number, mode: DateTimeMode = 'datetime'): DateTimeParts {
  const { yy, M, d, h, m } = dateFormats(moment)
  return mode === 'date' ? [yy, M, d] : [yy, M, d, h, m]
}

export const partsToTimestamp = ([year, month, day, hour = 0, minute = 0]: DateTimeParts) =>
  dateOf(year, month, day, hour, minute).getTime()

export const dateTimeUnits = '年月日时分'

/** Returns each column's options between two timestamps, and `chosen` with each part limited to its options. */
export function pickerColumns(chosen: DateTimeParts, min: number, max: number) {
  const [lowest, highest] = [toDateTimeParts(min), toDateTimeParts(max)]
  const parts: DateTimeParts = []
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
      text: `${first + place}${dateTimeUnits[index]}`,
      value: first + place,
    }))
  })
  return { parts, columns }
}
