import { EventSourceParserStream } from 'eventsource-parser/stream'
import { readJson } from '../http/responses'
import type { Settings } from '../settings'

type Content = string | ({ type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } })[]

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: Content
}

/** In ms. A model that sends nothing for this long has failed. Some think for minutes before they write. */
const silenceTimeout = 3 * 60_000

export async function* askModel(
  { modelServiceUrl, modelKey, modelName }: Settings,
  messages: ModelMessage[],
  signal: AbortSignal,
): AsyncGenerator<string> {
  const silence = new AbortController()
  const startTimer = () =>
    setTimeout(() => silence.abort(new Error('The model service is silent')), silenceTimeout)
  let timer = startTimer()
  try {
    const response = await fetch(modelServiceUrl!, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        ...(modelKey && { Authorization: `Bearer ${modelKey}` }),
      },
      body: JSON.stringify({ model: modelName, messages, stream: true }),
      signal: AbortSignal.any([signal, silence.signal]),
    })
    if (!response.ok || !response.body) throw new Error(`The model service answered ${response.status}`)
    const events = response.body
      .pipeThrough(new TextDecoderStream())
      .pipeThrough(new EventSourceParserStream())
    for await (const { data } of events) {
      clearTimeout(timer)
      timer = startTimer()
      if (data === '[DONE]') return
      const answer = readJson(data) as { choices?: { delta?: { content?: unknown } }[] } | undefined
      const text = answer?.choices?.[0]?.delta?.content
      if (typeof text === 'string' && text) yield text
    }
  } finally {
    clearTimeout(timer)
  }
}
