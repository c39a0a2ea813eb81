/** Compared as texts: a status 1 is also "1", but 0 is not "". */
export const looselyEqual = (one: unknown, other: unknown) => String(one) === String(other)

type Fields = Record<string, unknown>

/** The label of a value in an option list. */
export function labelOf(
  list: readonly object[] | null | undefined,
  value: unknown,
  { status = 'value', label = 'label' } = {},
) {
  const entry = (list as Fields[] | undefined)?.find(entry => looselyEqual(entry[status], value))
  return String(entry?.[label] ?? '')
}

/** A copy without functions and fields that have no value; dates become texts. */
export const deepCopy = <T>(value: T): T =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T)

/**
 * Record fields that travel as JSON text. Writing turns lists and records into text, reading turns text
 * into its value; anything else stays as it is. Nothing, and a text that can't be read, gives null.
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

/** A record that a page was opened with: as it is, as JSON text, or as encoded JSON text. */
export function parseRecord<T extends object>(value?: string | object | null): T | undefined {
  const text = typeof value === 'string' ? decodeSafely(value) : value
  const record = jsonField<T>(text, 'parse') ?? jsonField<T>(value, 'parse')
  return record && typeof record === 'object' ? record : undefined
}

/** A text that its sender may have encoded. One that can't be decoded ("100%棉") stands as it arrived. */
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
  /** From the root to the found node. */
  list: T[]
}

/** The way from the root of a tree to the first node with that id; empty when there is none. */
export function pathToNode<T extends object>(
  id: unknown,
  tree: readonly T[] = [],
  { id: idKey = 'id', name = 'name', child = 'child' } = {},
): TreePath<T> {
  const search = (nodes: readonly T[]): T[] | undefined => {
    for (const node of nodes) {
      if ((node as Fields)[idKey] === id) return [node]
      const below = search(((node as Fields)[child] as T[] | undefined) ?? [])
      if (below) return [node, ...below]
    }
  }
  const list = search(tree) ?? []
  const textsOf = (key: string) => list.map(node => (node as Fields)[key] as string)
  return { nameList: textsOf(name), ids: textsOf(idKey), list }
}

/** Half a tenth is rounded up. */
export const roundToTenth = (value: number) => Math.round(value * 10 + 1e-6) / 10
