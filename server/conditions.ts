/** What a field has to be. Undefined, an empty search and an open end of a range ask for nothing. */
export type Condition<V> =
  | V
  | readonly V[]
  /** Was never said. */
  | null
  /** Has the text in it, in capital letters or small ones. */
  | { contains: string | undefined }
  /** Both ends count; `before` and `not` leave theirs out. */
  | { from?: V; to?: V; before?: V; not?: V }
  /** Is what one of these queries finds: thousands of values need not be named. */
  | { among: Sql[] }

/** A part of a query, with the values for its question marks. */
export type Sql = [text: string, ...values: unknown[]]

const plain = (value: unknown) => (typeof value === 'boolean' ? Number(value) : value)

const comparisons = { from: '>=', to: '<=', before: '<', not: 'is not' }

export function conditionsOn(column: string, wanted: unknown): Sql[] {
  if (wanted === undefined) return []
  if (wanted === null) return [[`${column} is null`]]
  // What was never said is not so.
  if (wanted === false) return [[`${column} is not 1`]]
  // For one value the database can keep to the order of an index.
  if (Array.isArray(wanted) && wanted.length === 1) return conditionsOn(column, wanted[0])
  if (Array.isArray(wanted))
    return [[`${column} in (select value from json_each(?))`, JSON.stringify(wanted.map(plain))]]
  if (typeof wanted !== 'object') return [[`${column} = ?`, plain(wanted)]]
  if ('contains' in wanted) {
    const text = String(wanted.contains ?? '').trim()
    return text ? [[`instr(lower(${column}), lower(?)) > 0`, text]] : []
  }
  if ('among' in wanted) {
    const queries = wanted.among as Sql[]
    const texts = queries.map(([text]) => text).join(' union ')
    return [[`${column} in (${texts})`, ...queries.flatMap(([, ...values]) => values)]]
  }
  return Object.entries(comparisons)
    .map(([name, sign]) => [sign, wanted[name as keyof typeof wanted]])
    .filter(([sign, end]) => end !== undefined && (end !== '' || sign === comparisons.not))
    .map(([sign, end]) => [`${column} ${sign} ?`, plain(end)])
}

/** All of them hold. */
export const all = (conditions: Sql[]): Sql => [
  conditions.map(([text]) => text).join(' and ') || 'true',
  ...conditions.flatMap(([, ...values]) => values),
]

/** At least one of them holds. */
export const any = (conditions: Sql[]): Sql => [
  `(${conditions.map(([text]) => text).join(' or ') || 'false'})`,
  ...conditions.flatMap(([, ...values]) => values),
]
