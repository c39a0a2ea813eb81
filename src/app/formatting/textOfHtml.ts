const signs: Record<string, string> = { nbsp: ' ', lt: '<', gt: '>', quot: '"', '#39': "'", amp: '&' }

/** The words of a written text, for searches and answers: it is not made safe to be shown as HTML. */
export const textOfHtml = (html: string) =>
  html
    .replace(/<(style|script)\b[^]*?(<\/\1>?|$)/gi, '')
    .replace(/<\/(p|div|li|h\d|tr)>|<br\s*\/?>/gi, '\n')
    .replace(/<\/t[dh]>/gi, ' ')
    .replace(/<[^<>]*>/g, '')
    .replace(/&(nbsp|lt|gt|quot|#39|amp);/g, (_, name: string) => signs[name])
    .trim()
