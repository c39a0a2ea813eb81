/** Condition on a field. Undefined, an empty search text and an open end of a range match everything. */
export type Condition<V> =
  | V
  | readonly V[]
  /** The field has no value. */
  | null
  /** Contains the text, ignoring the case of English letters. */
  | { contains: string | undefined }
  /** `from` and `to` are included, `before` and `not` are excluded. */
  | { from?: V; to?: V; before?: V; not?: V }
  /** Equals one of the values that these queries find, which may be thousands. */
  | { among: Sql[] }

/** A part of a query, with the values of its placeholders. */
export type Sql = [text: string, ...values: unknown[]]

const sqlValue = (value: unknown) => (typeof value === 'boolean' ? Number(value) : value)

const comparisons = { from: '>=', to: '<=', before: '<', not: 'is not' }

export function conditionsOn(column: string, condition: unknown): Sql[] {
  if (condition === undefined) return []
  if (condition === null) return [[`${column} is null`]]
  // Records without a value match `false` too.
  if (condition === false) return [[`${column} is not 1`]]
  // With "=" instead of "in", the database can use the order of an index.
  if (Array.isArray(condition) && condition.length === 1) return conditionsOn(column, condition[0])
  if (Array.isArray(condition))
    return [[`${column} in (select value from json_each(?))`, JSON.stringify(condition.map(sqlValue))]]
  if (typeof condition !== 'object') return [[`${column} = ?`, sqlValue(condition)]]
  if ('contains' in condition) {
    const text = String(condition.contains ?? '').trim()
    return text ? [[`instr(lower(${column}), lower(?)) > 0`, text]] : []
  }
  if ('among' in condition) {
    const queries = condition.among as Sql[]
    const texts = queries.map(([text]) => text).join(' union ')
    return [[`${column} in (${texts})`, ...queries.flatMap(([, ...values]) => values)]]
  }
  return Object.entries(comparisons)
    .map(([name, operator]) => [operator, condition[name as keyof typeof condition]])
    .filter(([operator, limit]) => limit !== undefined && (limit !== '' || operator === comparisons.not))
    .map(([operator, limit]) => [`${column} ${operator} ?`, sqlValue(limit)])
}

export const joinAnd = (conditions: Sql[]): Sql => [
  conditions.map(([text]) => text).join(' and ') || 'true',
  ...conditions.flatMap(([, ...values]) => values),
]

export const joinOr = (conditions: Sql[]): Sql => [
  `(${conditions.map(([text]) => text).join(' or ') || 'false'})`,
  ...conditions.flatMap(([, ...values]) => values),
]
