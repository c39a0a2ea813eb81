import { diffArrays } from 'diff'

/** Tags without an end. */
const single = /^(?:br|hr|img|source)$/

/**
 * The blocks of a text from the editor: in any order, and without some of them, they leave no tag open. Several people
 * add to a list, so each of its entries is one, as a list of its own.
 */
function blocksOf(html: string) {
  let depth = 0
  /** The outermost one, unless it has looks of its own. */
  let list = ''
  const apart = (tag: string, end?: string, name?: string) => {
    if (!name) return depth === 2 && list ? `</li></${list}>\0<${list}><li>` : tag
    if (end) depth = Math.max(depth - 1, 0)
    else if (!single.test(name) && !depth++) list = /^<([uo]l)>$/.exec(tag)?.[1] ?? ''
    return depth ? tag : `${tag}\0`
  }
  return html
    .replace(/<\/li><li>|<(\/?)(\w+)\b[^<>]*>/g, apart)
    .split('\0')
    .filter(Boolean)
}

/** A text from the editor has no line ends. */
function linesOf(text: string, between: string) {
  if (!text) return []
  // To compare more of them would hold up everybody for a second. Nobody writes so much, or speaks for twenty hours.
  if (text.length > 300_000) return [text]
  return between ? text.split(between) : blocksOf(text)
}

/** Which lines somebody has changed, and what stands there now. Most of a long text at once is a single change. */
function changesOf(before: string[], now: string[]) {
  const parts = diffArrays(before, now, { maxEditLength: 300 })
  if (!parts) return [{ from: 0, to: before.length, lines: now }]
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
 * What a text becomes that somebody saves while others may have written it too. `start` is what the writer began
 * with: what was changed in other lines since stays. Where both have changed the same ones, both texts stand.
 */
export function mergeTexts(now: string, written: string, start = now, between = '') {
  if (now === start || written.startsWith(now)) return written
  const before = linesOf(start, between)
  const changes = [written, now]
    .flatMap(text => changesOf(before, linesOf(text, between)))
    .sort((a, b) => a.from - b.from || a.to - b.to)
  const parts: string[][] = []
  let end = 0
  for (const [i, { from, to, lines }] of changes.entries()) {
    parts.push(before.slice(end, from))
    end = Math.max(end, to)
    // One may hold the other's already: a save whose answer got lost.
    const last = changes[i - 1]
    const isSame =
      last?.from === from &&
      last.to === to &&
      last.lines.every((line, at) => at >= lines.length || line === lines[at])
    parts.push(isSame ? lines.slice(last.lines.length) : lines)
  }
  const both = [...parts.flat(), ...before.slice(end)].join(between)
  return between ? both : both.replace(/<\/([uo]l)><\1>/g, '')
}
