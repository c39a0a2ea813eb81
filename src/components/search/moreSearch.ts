import type { MomentFormat } from '@/components/fields/moments'

export type OptionValue = number | string
export interface Option {
  label: string
  value: OptionValue
}

/** One field of the filter popup. */
export interface MoreSearchField {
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
  isToggle?: boolean
  toggle?: boolean
  /** The choices of "Tabs". */
  tabsList?: Option[]
  /** Fetches them, when the server knows them. */
  load?: () => Promise<Option[] | undefined>
  /** "tab-box": three chips to a line. */
  customClass?: string
  /** Chips to a line, where the choices are long. */
  perLine?: number
  /** The shape of the text that "TimeSelect" writes. */
  format?: MomentFormat
  /** The name of a slot that stands in place of the field. */
  slot?: string
}

export const companySize: Option[] = [
  { label: '10人以下', value: 1 },
  { label: '10-20人', value: 2 },
  { label: '20-50人', value: 3 },
  { label: '50-100人', value: 4 },
  { label: '100人以上', value: 5 },
]
