/** What begins a line or a column of its own. */
const blocks = 'address, blockquote, br, dd, div, dt, h1, h2, h3, h4, h5, h6, hr, li, p, pre, td, th, tr'

/** The words of a written text, in one line: those of neighbouring paragraphs and cells stay apart. */
export function plainText(html?: string | null) {
  const { body } = new DOMParser().parseFromString(html ?? '', 'text/html')
  for (const unread of body.querySelectorAll('style, script')) unread.remove()
  for (const block of body.querySelectorAll(blocks)) block.before(' ')
  return body.textContent.replace(/\s+/g, ' ').trim()
}
