/** What people wrote, in one line that can't turn into headings, lists or links of an answer. */
export const plainLine = (text: string, most = 200) =>
  text
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, most)
    .replace(/[\\`*_[\]<>#|~]/g, '\\$&')
