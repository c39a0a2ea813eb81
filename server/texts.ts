import { html } from 'hono/html'
import { textOfHtml } from '../src/app/formatting/textOfHtml'

export function shorten(text: string, max: number) {
  const [beginning] = new RegExp(`^.{0,${max}}`, 'su').exec(text)!
  return beginning === text ? text : `${beginning}…`
}

/** Joins the first three titles, for a message about several records. */
export function shortenTitles(titles: string[]) {
  const quoted = [...new Set(titles)].map(title => `“${shorten(title, 50)}”`)
  return quoted.slice(0, 3).join('、') + (quoted.length > 3 ? '等' : '')
}

/** The first 300 characters of an HTML text for cards: no tags, escaped. */
export const excerptOf = (content: string) => html`${textOfHtml(content).slice(0, 300)}`.toString()

/**
 * Returns the first characters of a text. A web address at the end stays complete, since a part of it would lead
 * elsewhere.
 */
export function beginningOf(text: string, max: number) {
  const beginning = text.slice(0, max)
  const isCut = /https?:\/\/[!-~]*$/.test(beginning)
  return isCut ? beginning + /^[!-~]*/.exec(text.slice(max))![0] : beginning
}

/** Returns "2025-03-04 09:30 至 2025-03-05 18:00". The time of day is optional. */
export const periodText = (start: string, end: string) =>
  start && end ? `${start.slice(0, 16)} 至 ${end.slice(0, 16)}` : ''
