import { html } from 'hono/html'
import { textOfHtml } from '../src/app/textOfHtml'

/** The beginning of a text that may be long, for a line that leads to the whole. */
export function brief(text: string, most: number) {
  const [beginning] = new RegExp(`^.{0,${most}}`, 'su').exec(text)!
  return beginning === text ? text : `${beginning}…`
}

/** The first of several titles, for a line that says what has become of them. */
export function briefTitles(titles: string[]) {
  const quoted = [...new Set(titles)].map(title => `“${brief(title, 50)}”`)
  return quoted.slice(0, 3).join('、') + (quoted.length > 3 ? '等' : '')
}

/** The beginning of a written text, as HTML again: cards show no more of it. */
export const excerptOf = (content: string) => html`${textOfHtml(content).slice(0, 300)}`.toString()

/** So many characters of a text. A web address at their end stays whole, or it would lead elsewhere. */
export function beginningOf(text: string, most: number) {
  const beginning = text.slice(0, most)
  const isCut = /https?:\/\/[!-~]*$/.test(beginning)
  return isCut ? beginning + /^[!-~]*/.exec(text.slice(most))![0] : beginning
}

/** "2025-03-04 09:30 至 2025-03-05 18:00", of texts with or without a time of day. */
export const periodText = (start: string, end: string) =>
  start && end ? `${start.slice(0, 16)} 至 ${end.slice(0, 16)}` : ''
