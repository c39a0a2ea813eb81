import { EventSourceParserStream } from 'eventsource-parser/stream'
import { readJson } from '../http/responses'
import type { Settings } from '../settings'

type Content = string | ({ type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } })[]

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: Content
}

/** A model that says nothing for so long has failed. */
const longestSilence = 60_000

/** The answer of the model service, in the pieces in which it comes. */
export async function* askModel(
  { modelServiceUrl, modelKey, modelName }: Settings,
  messages: ModelMessage[],
  stopped: AbortSignal,
): AsyncGenerator<string> {
  const silence = new AbortController()
  const hear = () => setTimeout(() => silence.abort(new Error('The model service is silent')), longestSilence)
  let patience = hear()
  try {
    const response = await fetch(modelServiceUrl!, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        ...(modelKey && { Authorization: `Bearer ${modelKey}` }),
      },
      body: JSON.stringify({ model: modelName, messages, stream: true }),
      signal: AbortSignal.any([stopped, silence.signal]),
    })
    if (!response.ok || !response.body) throw new Error(`The model service answered ${response.status}`)
    const events = response.body
      .pipeThrough(new TextDecoderStream())
      .pipeThrough(new EventSourceParserStream())
    for await (const { data } of events) {
      clearTimeout(patience)
      patience = hear()
      if (data === '[DONE]') return
      const answer = readJson(data) as { choices?: { delta?: { content?: unknown } }[] } | undefined
      const piece = answer?.choices?.[0]?.delta?.content
      if (typeof piece === 'string' && piece) yield piece
    }
  } finally {
    clearTimeout(patience)
  }
}
