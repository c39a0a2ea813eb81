import { onScopeDispose, ref, shallowRef } from 'vue'
import type { AnswerEvent } from '@/api/records/ai'
import { parse } from '@/api/request'
import { requestStream, type StreamEnd } from '@/api/stream'

/** Result of a question to the AI. */
export interface AnswerEnd extends StreamEnd {
  /** The complete answers. Empty if the stream broke before they arrived. */
  answers: AnswerEvent[]
}

/**
 * Shows an AI answer while it is being written. `ended` is called before `text` is cleared, so that the page can
 * replace it with the complete answer.
 */
export function useAnswerStream(url: string, ended: (end: AnswerEnd) => void) {
  const text = ref('')
  const isRunning = ref(false)
  /** The first part of the answer, which has `chat_id` and `conversation_id`. */
  const first = shallowRef<AnswerEvent>()
  let latestRequest: AbortController | undefined

  async function ask(question: object) {
    latestRequest?.abort()
    const thisRequest = (latestRequest = new AbortController())
    text.value = ''
    first.value = undefined
    isRunning.value = true
    const answers: AnswerEvent[] = []

    function receive(data: string) {
      const event = parse<AnswerEvent>(data)
      if (thisRequest !== latestRequest || event?.content_type !== 'text' || event.type !== 'answer') return
      if (event.created_at) answers.push(event)
      else if (!answers.length) {
        first.value ??= event
        text.value += event.content
      }
    }

    const end = await requestStream(url, question, receive, thisRequest)
    if (thisRequest !== latestRequest) return
    ended({ ...end, answers })
    isRunning.value = false
    text.value = ''
  }

  function stop() {
    latestRequest?.abort()
    latestRequest = undefined
    isRunning.value = false
  }
  onScopeDispose(stop)

  return { text, isRunning, first, ask, stop }
}
