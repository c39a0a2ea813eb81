import type { DateTimeFormat } from '@/components/fields/dateTime'

export type FilterValue = number | string
export interface FilterOption {
  label: string
  value: FilterValue
}

/** One field of the filter popup. */
export interface FilterConfig {
  name: string
  /** Name of the field in the filter record. */
  key: string
  /**
   * "Tabs" shows a few options. "Person" sets a colleague's id, and "People" sets ids joined by ",". "Period" sets
   * the first day and, in the field `endTime`, the last one. Not needed with a `slot`.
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
  /** Hides the field until the user taps its title. */
  isCollapsible?: boolean
  startsExpanded?: boolean
  /** Options of the view "Tabs". */
  tabsList?: FilterOption[]
  /** Loads the options of the view "Tabs". */
  load?: () => Promise<FilterOption[] | undefined>
  customClass?: string
  /** Options per row. Default: 4, or 3 for the view "Industry" and the class "tab-box". */
  perLine?: number
  /** Value format for the view "TimeSelect". */
  format?: DateTimeFormat
  /** Name of a slot that replaces the field. */
  slot?: string
}

export const companySize: FilterOption[] = [
  { label: '10人以下', value: 1 },
  { label: '10-20人', value: 2 },
  { label: '20-50人', value: 3 },
  { label: '50-100人', value: 4 },
  { label: '100人以上', value: 5 },
]
