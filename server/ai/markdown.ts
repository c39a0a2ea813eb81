import { beginningOf } from '../texts'

/** A web address, or a character that means something in markdown. */
const special = /https?:\/\/[!-;=?-_a-~]*[\w/=-]|[\\`*_[\]<>#|~]/gi

/** What people wrote, in one line that can't turn into headings, lists or links of an answer. Web addresses stay. */
export function plainLine(text: string, most = 200) {
  const line = text.replace(/\s+/g, ' ').trim()
  const beginning = beginningOf(line, most)
  const plain = beginning.replace(special, found => (found.length > 1 ? `<${found}>` : `\\${found}`))
  return beginning === line ? plain : `${plain}…`
}
