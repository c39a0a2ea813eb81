/** Compares values as texts: 1 equals "1", but 0 doesn't equal "". */
export const looselyEqual = (one: unknown, other: unknown) => String(one) === String(other)

type Fields = Record<string, unknown>

export function labelOf(
  list: readonly object[] | null | undefined,
  value: unknown,
  { status = 'value', label = 'label' } = {},
) {
  const entry = (list as Fields[] | undefined)?.find(entry => looselyEqual(entry[status], value))
  return String(entry?.[label] ?? '')
}

/** Copies a value by way of JSON: without functions and undefined fields, and with dates as texts. */
export const deepCopy = <T>(value: T): T =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T)

/**
 * Converts record fields that are sent as JSON text. "stringify" converts objects and lists to text, "parse" the
 * other way. Other values stay. Returns null for empty values and invalid JSON.
 */
export function jsonField(value: unknown, mode?: 'stringify'): string | null
export function jsonField<T>(value: unknown, mode: 'parse'): T | null
export function jsonField(value: unknown, mode = 'stringify') {
  if (!value) return null
  if (mode === 'stringify') return typeof value === 'object' ? JSON.stringify(value) : value
  if (typeof value !== 'string') return value
  try {
    return JSON.parse(value)
  } catch {
    return null
  }
}

/** Parses a record from the props of a page: an object, JSON, or URL-encoded JSON. */
export function parseRecord<T extends object>(value?: string | object | null): T | undefined {
  const text = typeof value === 'string' ? decodeSafely(value) : value
  const record = jsonField<T>(text, 'parse') ?? jsonField<T>(value, 'parse')
  return record && typeof record === 'object' ? record : undefined
}

/** Decodes a text that may be URL-encoded. Returns it unchanged if that fails, as for "100%棉". */
export function decodeSafely(text = '') {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

interface TreePath<T> {
  nameList: string[]
  ids: string[]
  /** All nodes on the path, the root first. */
  list: T[]
}

/** Returns the path from the root to the first node with this id, or an empty path. */
export function pathToNode<T extends object>(
  id: unknown,
  tree: readonly T[] = [],
  { id: idKey = 'id', name = 'name', child = 'child' } = {},
): TreePath<T> {
  const search = (nodes: readonly T[]): T[] | undefined => {
    for (const node of nodes) {
      if ((node as Fields)[idKey] === id) return [node]
      const rest = search(((node as Fields)[child] as T[] | undefined) ?? [])
      if (rest) return [node, ...rest]
    }
  }
  const list = search(tree) ?? []
  const textsOf = (key: string) => list.map(node => (node as Fields)[key] as string)
  return { nameList: textsOf(name), ids: textsOf(idKey), list }
}

export const roundToTenth = (value: number) => Math.round(value * 10 + 1e-6) / 10
