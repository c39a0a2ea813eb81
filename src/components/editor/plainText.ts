/** Elements that begin a line or a column. */
const blocks = 'address, blockquote, br, dd, div, dt, h1, h2, h3, h4, h5, h6, hr, li, p, pre, td, th, tr'

/** Returns the words of an HTML text in one line, with spaces between paragraphs and cells. */
export function plainText(html?: string | null) {
  const { body } = new DOMParser().parseFromString(html ?? '', 'text/html')
  for (const hidden of body.querySelectorAll('style, script')) hidden.remove()
  for (const block of body.querySelectorAll(blocks)) block.before(' ')
  return body.textContent.replace(/\s+/g, ' ').trim()
}
