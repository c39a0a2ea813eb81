import type { DateTimeFormat } from '@/components/fields/dateTime'

export type FilterValue = number | string
export interface FilterOption {
  label: string
  value: FilterValue
}

/** One field of the filter popup. */
export interface FilterConfig {
  name: string
  /** The field of the filter record that it reads and writes. */
  key: string
  /**
   * "Tabs" are chips of the caller, "Person" is a colleague's id, "People" are ids joined by ",", and "Period" is
   * the days `startTime` (its key) and `endTime`. Not needed with a `slot`.
   */
  view?:
    | 'Scale'
    | 'Source'
    | 'CustomType'
    | 'Industry'
    | 'Tabs'
    | 'Input'
    | 'TimeSelect'
    | 'Period'
    | 'Person'
    | 'People'
  /** Folded away under its title until that is tapped. */
  isCollapsible?: boolean
  startsExpanded?: boolean
  /** The choices of "Tabs". */
  tabsList?: FilterOption[]
  /** Fetches them, when the server knows them. */
  load?: () => Promise<FilterOption[] | undefined>
  /** "tab-box": three chips to a line. */
  customClass?: string
  /** Chips to a line, where the choices are long. */
  perLine?: number
  /** The shape of the text that "TimeSelect" writes. */
  format?: DateTimeFormat
  /** The name of a slot that stands in place of the field. */
  slot?: string
}

export const companySize: FilterOption[] = [
  { label: '10人以下', value: 1 },
  { label: '10-20人', value: 2 },
  { label: '20-50人', value: 3 },
  { label: '50-100人', value: 4 },
  { label: '100人以上', value: 5 },
]
