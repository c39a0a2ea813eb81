import type { Token, TokenizerExtension } from 'marked'
import { yieldIfNeeded } from '@/app/timing'

/** Bold text between Chinese characters without spaces. By the standard rules, "**注意：**请看" would keep its asterisks. */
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
  // Compiling all regular expressions at once would freeze a slow phone for 0.2 s.
  for (const rule of [block.gfm, inline.breaks].flatMap(rules => Object.values(rules))) {
    await yieldIfNeeded()
    '文'.search(rule)
  }
  const marked = new Marked({
    gfm: true,
    breaks: true,
    extensions: [strong],
    // Checkboxes aren't allowed in texts, so a character shows the state.
    renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
  })
  return {
    blocksOf: (text: string) => marked.lexer(text),
    htmlOf: (block: Token) => marked.parser([block]),
  }
}

let loading: ReturnType<typeof load> | undefined
/** Loads the markdown parser when the first text needs it. After a failure, the next text tries again. */
export const loadMarkdownParser = () =>
  (loading ??= load().catch(error => {
    loading = undefined
    throw error
  }))
