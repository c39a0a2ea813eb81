import { diffArrays } from 'diff'

/** Tags without an end tag. */
const voidTags = /^(?:br|hr|img|source)$/

/**
 * Splits HTML from the editor into blocks that can be moved or removed without leaving tags open. Each entry of a
 * list becomes a list of its own, so that entries of several people can be merged.
 */
function blocksOf(html: string) {
  let depth = 0
  /** The tag of the outermost list. Empty if it has attributes. */
  let list = ''
  const separate = (tag: string, end?: string, name?: string) => {
    if (!name) return depth === 2 && list ? `</li></${list}>\0<${list}><li>` : tag
    if (end) depth = Math.max(depth - 1, 0)
    else if (!voidTags.test(name) && !depth++) list = /^<([uo]l)>$/.exec(tag)?.[1] ?? ''
    return depth ? tag : `${tag}\0`
  }
  return html
    .replace(/<\/li><li>|<(\/?)(\w+)\b[^<>]*>/g, separate)
    .split('\0')
    .filter(Boolean)
}

/** Without a separator, the text is HTML from the editor, which has no line breaks. */
function linesOf(text: string, separator: string) {
  if (!text) return []
  // Comparing longer texts in parts would block the server for a second. The limit is enough for twenty hours of
  // speech.
  if (text.length > 300_000) return [text]
  return separator ? text.split(separator) : blocksOf(text)
}

/**
 * Returns the changed lines with their new text. If more than 300 were added or removed, the whole text counts as one
 * change.
 */
function changesOf(before: string[], current: string[]) {
  const parts = diffArrays(before, current, { maxEditLength: 300 })
  if (!parts) return [{ from: 0, to: before.length, lines: current }]
  const changes: { from: number; to: number; lines: string[] }[] = []
  let at = 0
  for (const { value, added, removed } of parts) {
    const last = changes.at(-1)
    if (added && last?.to === at) last.lines = value
    else if (added) changes.push({ from: at, to: at, lines: value })
    else if (removed) changes.push({ from: at, to: at + value.length, lines: [] })
    if (!added) at += value.length
  }
  return changes
}

/**
 * Merges the text that a user saves with the current one. `start` is the text before the user's changes: what others
 * have changed since then stays. If both have changed the same lines, both versions are kept.
 */
export function mergeTexts(current: string, written: string, start = current, separator = '') {
  if (current === start) return written
  const before = linesOf(start, separator)
  const isOnlyShorter = () => linesOf(current, separator).every((line, index) => line === before[index])
  // The user may have saved the beginning before. If it is that of `start`, somebody else has removed the last lines.
  if (written.startsWith(current) && !isOnlyShorter()) return written
  const changes = [written, current]
    .flatMap(text => changesOf(before, linesOf(text, separator)))
    .sort((a, b) => a.from - b.from || a.to - b.to)
  const parts: string[][] = []
  let end = 0
  for (const [i, { from, to, lines }] of changes.entries()) {
    parts.push(before.slice(end, from))
    end = Math.max(end, to)
    // After a retry, one change may already contain the other.
    const last = changes[i - 1]
    const isSame =
      last?.from === from &&
      last.to === to &&
      last.lines.every((line, at) => at >= lines.length || line === lines[at])
    parts.push(isSame ? lines.slice(last.lines.length) : lines)
  }
  const merged = [...parts.flat(), ...before.slice(end)].join(separator)
  return separator ? merged : merged.replace(/<\/([uo]l)><\1>/g, '')
}
