import { breathe } from '@/app/timing'

const options = { gfm: true, breaks: true }

async function load() {
  const { Lexer, lexer, parser } = await import('marked')
  const { block, inline } = Lexer.rules
  // The first use of all its rules at once would hold up a slow phone for 0.2 s.
  for (const rule of [block.gfm, inline.breaks].flatMap(rules => Object.values(rules))) {
    await breathe()
    '文'.search(rule)
  }
  return {
    /** The paragraphs, lists … of a text. */
    blocksOf: (text: string) => lexer(text, options),
    htmlOf: (block: ReturnType<typeof lexer>[number]) => parser([block], options),
  }
}

let loading: ReturnType<typeof load> | undefined
/** What reads markdown. It comes with the first text that needs it; after a failure the next one asks again. */
export const loadMarkdown = () =>
  (loading ??= load().catch(error => {
    loading = undefined
    throw error
  }))
