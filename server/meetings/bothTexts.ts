/**
 * What a text becomes that somebody saves while others may have written it too. `start` is what the writer began
 * with: what was added behind that since stays. After other changes both texts stand.
 */
export function bothTexts(now: string, written: string, start = now, between = '') {
  if (now === start || now === written || written.startsWith(now)) return written
  if (now.startsWith(start)) {
    const added = now.slice(start.length)
    // Whoever began with nothing wrote no line end.
    return written + (added.startsWith(between) ? '' : between) + added
  }
  return [written, now].filter(Boolean).join(between)
}
