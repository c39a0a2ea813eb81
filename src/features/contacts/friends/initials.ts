const known = new Map<string, string>()

/** Loads the pinyin table. Yields a function that writes the beginning of a name in Latin letters. */
export async function loadInitials() {
  const { pinyin } = await import('pinyin-pro')
  return (text: string) => {
    // A surname has two characters at most, and some read differently as one.
    const start = text.slice(0, 2)
    const code =
      known.get(start) ??
      pinyin(start, { pattern: 'first', toneType: 'none', surname: 'head', separator: '' })
    known.set(start, code)
    return code
  }
}
