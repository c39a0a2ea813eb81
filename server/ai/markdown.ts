import { beginningOf } from '../texts'

/** A web address, or a character that means something in markdown. */
const special = /https?:\/\/[!-;=?-_a-~]*[\w/=-]|[\\`*_[\]<>#|~]/gi

/** What people wrote, in one line that can't turn into headings, lists or links of an answer. Web addresses stay. */
export const plainLine = (text: string, most = 200) =>
  beginningOf(text.replace(/\s+/g, ' ').trim(), most).replace(special, found =>
    found.length > 1 ? `<${found}>` : `\\${found}`,
  )
