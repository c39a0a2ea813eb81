/** The words of a written text, in one line. */
export const plainText = (html?: string | null) =>
  new DOMParser().parseFromString(html ?? '', 'text/html').body.textContent
