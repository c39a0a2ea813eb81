import { onScopeDispose, ref, shallowRef } from 'vue'
import type { AnswerEvent } from '@/api/records/ai'
import { parse } from '@/api/request'
import { requestStream, type StreamEnd } from '@/api/stream'

/** What came of a question. */
export interface AnswerEnd extends StreamEnd {
  /** The whole answers; none after a failure. */
  answers: AnswerEvent[]
}

/**
 * An answer that shows while it is written. `ended` hears the result while `text` still stands, so that
 * the page can put the whole answer in its place.
 */
export function useAnswerStream(url: string, ended: (end: AnswerEnd) => void) {
  /** What is written so far. */
  const text = ref('')
  const isRunning = ref(false)
  /** The first piece of the answer: it carries the ids. */
  const first = shallowRef<AnswerEvent>()
  let run: AbortController | undefined

  async function ask(question: object) {
    run?.abort()
    const mine = (run = new AbortController())
    text.value = ''
    first.value = undefined
    isRunning.value = true
    const answers: AnswerEvent[] = []

    function hear(data: string) {
      const event = parse<AnswerEvent>(data)
      if (mine !== run || event?.content_type !== 'text' || event.type !== 'answer') return
      if (event.created_at) answers.push(event)
      else if (!answers.length) {
        first.value ??= event
        text.value += event.content
      }
    }

    const end = await requestStream(url, question, hear, mine)
    if (mine !== run) return
    ended({ ...end, answers })
    isRunning.value = false
    text.value = ''
  }

  /** Nobody waits for the answer any more. */
  function stop() {
    run?.abort()
    run = undefined
    isRunning.value = false
  }
  onScopeDispose(stop)

  return { text, isRunning, first, ask, stop }
}
