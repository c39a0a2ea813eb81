import { beginningOf } from '../texts'

/** A web address, or a character with a meaning in Markdown. */
const specialPattern = /https?:\/\/[!-;=?-_a-~]*[\w/=-]|[\\`*_[\]<>#|~]/gi

/** Returns the text as one line that creates no headings, emphasis or links. Web addresses stay links. */
export function plainLine(text: string, maxLength = 200) {
  const line = text.replace(/\s+/g, ' ').trim()
  const beginning = beginningOf(line, maxLength)
  const plain = beginning.replace(specialPattern, match => (match.length > 1 ? `<${match}>` : `\\${match}`))
  return beginning === line ? plain : `${plain}…`
}
