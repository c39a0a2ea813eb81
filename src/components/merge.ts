import { isStoredFile, storedPath } from '@/app/files/fileNames'
import { roundToCents } from '@/app/formatting/money'

type Fields = Record<string, unknown>

/** Names an entry of a list, whatever was changed in it. */
const ownIds = ['key', 'id', 'packageId', 'url']

/** Fields of a form turn numbers into texts as soon as they show. */
const inField = (_name: string, value: unknown) => (typeof value === 'number' ? String(value) : value)
export const isSame = (one: unknown, other: unknown) =>
  JSON.stringify(one, inField) === JSON.stringify(other, inField)
const isRecord = (value: unknown): value is Fields =>
  !!value && typeof value === 'object' && !Array.isArray(value)

/**
 * As the server keeps it: texts without blanks around them, amounts in whole cents, nothing for what is empty, and of a
 * file where it lies there. Some records keep no name of it, and phones reach it under addresses of their own.
 */
function asKept(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(asKept)
  if (isRecord(value)) {
    if (typeof value.url === 'string' && isStoredFile(value.url)) return storedPath(value.url)
    const fields = Object.entries(value).map(([name, field]) => [name, asKept(field)] as const)
    return Object.fromEntries(fields.filter(([, field]) => field !== '' && field != null).sort())
  }
  const text = typeof value === 'number' ? String(value) : value
  if (typeof text !== 'string') return value
  // Longer numbers are ids.
  const isAmount = /^-?\d*\.?\d+$/.test(text.trim()) && text.length <= 15
  return isAmount ? roundToCents(text) : storedPath(text.trim())
}
/** Whether a record has what a form has sent. */
export const isStoredAs = (sent: unknown, record: unknown) => isSame(asKept(sent), asKept(record))

function byName(list: unknown[]) {
  const nameOf = (entry: unknown) =>
    isRecord(entry) ? (ownIds.map(name => entry[name]).find(Boolean) ?? JSON.stringify(entry)) : entry
  return new Map(list.map(entry => [nameOf(entry), entry]))
}

/**
 * What two people have made of the same value: `own` is the user's, `now` somebody else's, and both began with `start`.
 * Lists get the entries of both. Where both have written something else, the user's stays, and `clash` gets the other.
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
  const [before, mine, theirs] = lists.map(list => byName(Array.isArray(list) ? list : []))
  // Entries that can't be told apart can't be merged.
  if (
    !lists.every((list, index) => Array.isArray(list) && list.length === [before, mine, theirs][index].size)
  ) {
    clash(now)
    return own
  }
  /** What one of the two has taken out comes back only if the other has changed it. */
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
