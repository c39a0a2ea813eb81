const signs: Record<string, string> = { nbsp: ' ', lt: '<', gt: '>', quot: '"', '#39': "'", amp: '&' }

/** Converts HTML to plain text, such as for searches. The result must not be used as HTML. */
export const textOfHtml = (html: string) =>
  html
    .replace(/<(style|script)\b[^]*?(<\/\1>?|$)/gi, '')
    .replace(/<\/(p|div|li|h\d|tr)>|<br\s*\/?>/gi, '\n')
    .replace(/<\/t[dh]>/gi, ' ')
    .replace(/<[^<>]*>/g, '')
    .replace(/&(nbsp|lt|gt|quot|#39|amp);/g, (_, name: string) => signs[name])
    .trim()
