import { createParser } from 'eventsource-parser'
import { networkTimeout, serverConfig } from '@/platform/settings'
import { sessionToken } from './currentSession'
import { judged, parse, type ServerResponse } from './request'

/** How a stream ended. */
export interface StreamEnd {
  /** The HTTP status; 0 without an answer. */
  status: number
  /** The server said no, and the user has read why. */
  refused?: boolean
}

/**
 * Sends a question whose answer comes as events, and hands over the text of each. Without a byte for 60 s
 * it ends. An answer that is no stream, as after the end of a session, is treated like that of any request.
 */
export async function requestStream(
  url: string,
  data: object,
  hear: (text: string) => void,
  /** Ends it early. */
  run: AbortController,
): Promise<StreamEnd> {
  const token = sessionToken.value
  const wait = () => setTimeout(() => run.abort(), networkTimeout)
  let patience = wait()
  let status = 0
  try {
    const response = await fetch(serverConfig.apiBaseUrl + url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Accept: 'text/event-stream', Authorization: token },
      body: JSON.stringify(data),
      signal: run.signal,
    })
    ;({ status } = response)
    if (!response.headers.get('Content-Type')?.startsWith('text/event-stream')) {
      if (!response.ok) return { status }
      await judged(parse<ServerResponse>(await response.text()), token)
      return { status, refused: true }
    }
    const parser = createParser({ onEvent: event => hear(event.data) })
    const decoder = new TextDecoder()
    const reader = response.body!.getReader()
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      clearTimeout(patience)
      patience = wait()
      parser.feed(decoder.decode(value, { stream: true }))
    }
  } catch (error) {
    if (!run.signal.aborted) console.error(url, error)
  } finally {
    clearTimeout(patience)
  }
  return { status }
}
