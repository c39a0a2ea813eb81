/** Loads the table of readings and yields what writes the beginning of a name in Latin letters. */
export async function loadWordsCode() {
  const { pinyin } = await import('pinyin-pro')
  // A surname has two characters at most, and some read differently as one.
  return (text: string) =>
    pinyin(text.slice(0, 2), { pattern: 'first', toneType: 'none', surname: 'head', separator: '' })
}
