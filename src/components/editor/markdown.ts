import type { Token, TokenizerExtension } from 'marked'
import { yieldIfNeeded } from '@/app/timing'

/** Between Chinese characters without blanks the common rules leave the stars of "**注意：**请看" as they are. */
const strong: TokenizerExtension = {
  name: 'strong',
  level: 'inline',
  start: text => text.indexOf('**'),
  tokenizer(source) {
    const [raw, text] = /^\*\*(?=[^\s*])([^*\n]*[^\s*])\*\*/.exec(source) ?? []
    if (raw) return { type: 'strong', raw, text, tokens: this.lexer.inlineTokens(text) }
  },
}

async function load() {
  const { Lexer, Marked } = await import('marked')
  const { block, inline } = Lexer.rules
  // The first use of all its rules at once would hold up a slow phone for 0.2 s.
  for (const rule of [block.gfm, inline.breaks].flatMap(rules => Object.values(rules))) {
    await yieldIfNeeded()
    '文'.search(rule)
  }
  const marked = new Marked({
    gfm: true,
    breaks: true,
    extensions: [strong],
    // Boxes to tick are no part of shown texts: the sign still says what is done.
    renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
  })
  return {
    /** The paragraphs, lists … of a text. */
    blocksOf: (text: string) => marked.lexer(text),
    htmlOf: (block: Token) => marked.parser([block]),
  }
}

let loading: ReturnType<typeof load> | undefined
/** What reads markdown. It comes with the first text that needs it; after a failure the next one asks again. */
export const loadMarkdownParser = () =>
  (loading ??= load().catch(error => {
    loading = undefined
    throw error
  }))
