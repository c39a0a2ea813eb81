import { mergeTexts } from './mergeTexts'

/** Says in a transcript why a recording has no words. */
export const placeholderLine = (number: number, problem: string) => `录音${number}：${problem}，暂无文字`
/** What people said: minutes do without such lines. */
export const withoutPlaceholders = (text: string) => text.replace(/^录音\d+：.*，暂无文字$/gm, '').trim()

/** The words of a recording, or why there are none, and the line that held their place. */
export interface TranscriptEntry {
  line?: string
  words: string
}

const placeOf = (text: string, line?: string) => (line ? text.split('\n').indexOf(line) : -1)

/** Words take the place of their line. If nobody has seen one, or somebody has changed it, they come last. */
export function insertWords(text: string, { line, words }: TranscriptEntry) {
  const place = placeOf(text, line)
  if (place < 0) return [text, words].filter(Boolean).join('\n')
  return text.split('\n').with(place, words).join('\n')
}

/** `bothTexts` for a writer who may still have lines whose words have come since. */
export function mergeTranscripts(
  now: string,
  written: string,
  start: string | undefined,
  arrivals: TranscriptEntry[],
) {
  let begun = start ?? written
  for (const arrival of arrivals) {
    if (placeOf(begun, arrival.line) < 0) continue
    begun = insertWords(begun, arrival)
    written = insertWords(written, arrival)
  }
  return mergeTexts(now, written, start === undefined ? start : begun, '\n')
}
