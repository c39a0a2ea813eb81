import { isStoredFile, storedPath } from '@/app/files/fileNames'
import { roundToCents } from '@/app/formatting/money'

type Fields = Record<string, unknown>

/** Fields that identify an entry of a list, even after changes. */
const idFields = ['key', 'id', 'packageId', 'url']

/** Inputs turn numbers into texts, so both count as the same value. */
const asInputValue = (_name: string, value: unknown) => (typeof value === 'number' ? String(value) : value)
export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one, asInputValue) === JSON.stringify(other, asInputValue)
const isRecord = (value: unknown): value is Fields =>
  !!value && typeof value === 'object' && !Array.isArray(value)

/**
 * Returns a value as the server stores it: trimmed texts, amounts rounded to cents, and no empty fields. Files are
 * reduced to their path, because some records don't store the name, and phones use another address for them.
 */
function asStored(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(asStored)
  if (isRecord(value)) {
    if (typeof value.url === 'string' && isStoredFile(value.url)) return storedPath(value.url)
    const fields = Object.entries(value).map(([name, field]) => [name, asStored(field)] as const)
    return Object.fromEntries(fields.filter(([, field]) => field !== '' && field != null).sort())
  }
  const text = typeof value === 'number' ? String(value) : value
  if (typeof text !== 'string') return value
  // Longer numbers are ids.
  const isAmount = /^-?\d*\.?\d+$/.test(text.trim()) && text.length <= 15
  return isAmount ? roundToCents(text) : storedPath(text.trim())
}
/** Whether a record has the value that a form has sent. */
export const isStoredAs = (sent: unknown, record: unknown) => isSame(asStored(sent), asStored(record))

function byId(list: unknown[]) {
  const idOf = (entry: unknown) =>
    isRecord(entry) ? (idFields.map(name => entry[name]).find(Boolean) ?? JSON.stringify(entry)) : entry
  return new Map(list.map(entry => [idOf(entry), entry]))
}

/**
 * Merges the changes of two people: `own` is the user's value, `now` the other's, and `start` the original. Lists get
 * the entries of both. If both have changed the same value, the user's is kept and `clash` gets the other.
 */
export function mergeValues(
  start: unknown,
  own: unknown,
  now: unknown,
  clash: (now: unknown) => void,
): unknown {
  if (isSame(own, start)) return now
  if (isSame(now, start) || isSame(now, own)) return own
  if (isRecord(start) && isRecord(own) && isRecord(now))
    return Object.fromEntries(
      Object.keys({ ...now, ...own }).map(name => [
        name,
        mergeValues(start[name], own[name], now[name], clash),
      ]),
    )

  const lists = [start, own, now]
  const [before, mine, theirs] = lists.map(list => byId(Array.isArray(list) ? list : []))
  // Texts, numbers and lists with duplicate entries can't be merged.
  if (
    !lists.every((list, index) => Array.isArray(list) && list.length === [before, mine, theirs][index].size)
  ) {
    clash(now)
    return own
  }
  /** An entry that one person has removed is only kept if the other has changed it. */
  const stays = (name: unknown, one: Map<unknown, unknown>, other: Map<unknown, unknown>) =>
    other.has(name) || !before.has(name) || !isSame(one.get(name), before.get(name))
  return [
    ...[...theirs.keys()].filter(name => stays(name, theirs, mine)),
    ...[...mine.keys()].filter(name => !theirs.has(name) && stays(name, mine, theirs)),
  ].map(name =>
    mine.has(name) && theirs.has(name)
      ? mergeValues(before.get(name), mine.get(name), theirs.get(name), clash)
      : (mine.get(name) ?? theirs.get(name)),
  )
}
