import { createParser } from 'eventsource-parser'
import { networkTimeout, serverConfig } from '@/platform/settings'
import { sessionToken } from './currentSession'
import { checkResponse, parse, type ServerResponse } from './request'

export interface StreamEnd {
  /** The HTTP status, or 0 without a response. */
  status: number
  /** The server has refused the request, and the user has seen the reason. */
  refused?: boolean
}

/**
 * Calls `onText` with the text of each event in the response. Ends after 60 s without data. Shows the reason if the
 * server refuses the request.
 */
export async function requestStream(
  url: string,
  data: object,
  onText: (text: string) => void,
  controller: AbortController,
): Promise<StreamEnd> {
  const token = sessionToken.value
  const startTimer = () => setTimeout(() => controller.abort(), networkTimeout)
  let timer = startTimer()
  let status = 0
  try {
    const response = await fetch(serverConfig.apiBaseUrl + url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', Accept: 'text/event-stream', Authorization: token },
      body: JSON.stringify(data),
      signal: controller.signal,
    })
    ;({ status } = response)
    if (!response.headers.get('Content-Type')?.startsWith('text/event-stream')) {
      if (!response.ok) return { status }
      await checkResponse(parse<ServerResponse>(await response.text()), token)
      return { status, refused: true }
    }
    const parser = createParser({ onEvent: event => onText(event.data) })
    const decoder = new TextDecoder()
    const reader = response.body!.getReader()
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      clearTimeout(timer)
      timer = startTimer()
      parser.feed(decoder.decode(value, { stream: true }))
    }
  } catch (error) {
    if (!controller.signal.aborted) console.error(url, error)
  } finally {
    clearTimeout(timer)
  }
  return { status }
}
