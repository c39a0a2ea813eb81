import { mergeTexts } from './mergeTexts'

/** A line in the transcript that says why a recording has no words. */
export const placeholderLine = (number: number, problem: string) => `录音${number}：${problem}，暂无文字`
/** Removes lines about recordings without words, since minutes are only about what people said. */
export const withoutPlaceholders = (text: string) => text.replace(/^录音\d+：.*，暂无文字$/gm, '').trim()

/** The words of a recording, or why there are none. `line` is the placeholder that they replace. */
export interface TranscriptEntry {
  line?: string
  words: string
}

const lineIndexOf = (text: string, line?: string) => (line ? text.split('\n').indexOf(line) : -1)

/** Puts the words in place of their placeholder, or at the end if there is none or somebody has edited it. */
export function insertWords(text: string, { line, words }: TranscriptEntry) {
  const index = lineIndexOf(text, line)
  if (index < 0) return [text, words].filter(Boolean).join('\n')
  return text.split('\n').with(index, words).join('\n')
}

/**
 * Merges the transcript that a user saves with the current one. Words that arrived in the meantime replace their
 * placeholders.
 */
export function mergeTranscripts(
  current: string,
  written: string,
  start: string | undefined,
  arrivals: TranscriptEntry[],
) {
  let startText = start ?? written
  for (const entry of arrivals) {
    if (lineIndexOf(startText, entry.line) < 0) continue
    startText = insertWords(startText, entry)
    written = insertWords(written, entry)
  }
  return mergeTexts(current, written, start === undefined ? start : startText, '\n')
}
