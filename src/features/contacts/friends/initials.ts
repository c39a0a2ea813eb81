const cache = new Map<string, string>()

/** Loads the pinyin table. Returns a function that converts the beginning of a name to Latin letters. */
export async function loadInitials() {
  const { pinyin } = await import('pinyin-pro')
  return (text: string) => {
    // Surnames have up to two characters, and the second may change how the first is read.
    const start = text.slice(0, 2)
    const code =
      cache.get(start) ??
      pinyin(start, { pattern: 'first', toneType: 'none', surname: 'head', separator: '' })
    cache.set(start, code)
    return code
  }
}
