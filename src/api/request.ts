import mitt from 'mitt'
import { networkTimeout, serverConfig } from '@/platform/settings'
import { sessionToken } from './currentSession'
import { refusalListener } from './refusals'
import { captureForm, trackRequest } from './idempotency'

/** Every answer of the server. 1000 is success; 1002 and 1004 mean that the session is over. */
export interface ServerResponse<Data = unknown, Row = unknown> {
  code: number
  msg: string
  data: Data
  rows: Row[]
  total: number
}

export type Fields = Record<string, unknown>

export interface RequestDescription {
  url?: string
  method?: string
  data?: unknown
  /** "json" reads the answer as JSON, anything else leaves it as text. */
  dataType?: string
  contentType?: 'formData'
  baseUrl?: string
  /** The user hears nothing of a failure. */
  quiet?: boolean
  /** Says of a GET that it changes something. */
  writes?: boolean
  /** Milliseconds to wait for an answer. A change then goes out again. */
  timeout?: number
  /** Arrives even if the page closes meanwhile. */
  keepalive?: boolean
}

/** What the app hears of requests that went wrong: it tells the user, and ends a session that is over. */
export const requestEvents = mitt<{
  /** Texts for the user, one after the other. */
  failed: string[]
  /** The server said no to a change. */
  refused: void
  sessionOver: { token: string; text?: string }
}>()

const noAnswer = '网络错误，请重试！'

/** Milliseconds before a change that got no answer goes out again. Its mark has the server do it once. */
const pauses = [1000, 3000]

/** A field without a value is left out; a list travels joined by ",". */
function formEncoded(data: unknown) {
  const fields = Object.entries((data ?? {}) as Fields).filter(
    ([, value]) => value !== undefined && value !== null,
  )
  return new URLSearchParams(fields.map(([name, value]) => [name, String(value)])).toString()
}

export function parse<T>(text: string) {
  try {
    return JSON.parse(text) as T
  } catch {
    return null
  }
}

const never = new Promise<never>(() => {})

/**
 * Sends one request. Yields the whole answer, or nothing after a failure that the user was told of.
 * When the session is over it never settles: the sign-in page opens instead, or another session has begun
 * and must hear nothing of the former one.
 */
export async function request<Data = unknown, Row = unknown>(
  description: RequestDescription = {},
): Promise<ServerResponse<Data, Row> | undefined> {
  const { url = '', data, dataType = 'json', contentType, quiet, timeout: patience, keepalive } = description
  const { baseUrl = serverConfig.apiBaseUrl } = description
  const method = (description.method ?? 'GET').toUpperCase()
  const isGet = method === 'GET'
  const isForm = contentType === 'formData'
  const query = isGet ? formEncoded(data) : ''
  const writes = !isGet || !!description.writes
  const content = isGet ? undefined : isForm ? formEncoded(data) : JSON.stringify(data ?? {})
  const isOurs = baseUrl === serverConfig.apiBaseUrl
  const token = sessionToken.value
  const listener = refusalListener()
  const restoreForm = captureForm()
  const refused = () => {
    listener?.()
    if (writes) requestEvents.emit('refused')
  }
  const tracked =
    writes && isOurs
      ? trackRequest(`${token} ${url.split('/')[1]}`, `${method} ${url}`, content ?? query, {
          isOfForm: !quiet,
        })
      : undefined

  async function send() {
    tracked?.begin()
    try {
      const response = await fetch(baseUrl + url + (query && (url.includes('?') ? '&' : '?') + query), {
        method,
        headers: {
          'Content-Type': isForm ? 'application/x-www-form-urlencoded' : 'application/json;charset=utf-8',
          Authorization: token,
          ...(tracked && { 'Idempotency-Key': tracked.header }),
        },
        body: content,
        signal: AbortSignal.timeout(patience ?? networkTimeout),
        keepalive,
      })
      const text = await response.text()
      const body = dataType === 'json' ? parse<ServerResponse<Data, Row>>(text) : (text as never)
      // A page of a proxy says nothing of what the server did.
      tracked?.end(!!body)
      return { body }
    } catch (error) {
      tracked?.end(false)
      console.error(url, error)
      return { body: null, error: error as Error }
    }
  }

  let { body, error } = await send()
  // Before the sign-in a captcha holds once. Whoever asks quietly asks again.
  for (const pause of tracked && token && !quiet ? pauses : []) {
    // Old browsers call a timeout an `AbortError`.
    if (body || (error instanceof DOMException && !patience)) break
    await new Promise(resolve => setTimeout(resolve, pause))
    if (sessionToken.value !== token || tracked?.isSuperseded()) break
    ;({ body, error } = await send())
  }
  if (!quiet) restoreForm()
  if (error && sessionToken.value === token) {
    if (!quiet) requestEvents.emit('failed', ['网络异常', noAnswer])
    return
  }
  return judged(body, token, { refused, quiet })
}

/** The answer to a request of this session, if it is a success. Else the user is told, or the session ends. */
export async function judged<Answer extends Pick<ServerResponse, 'code' | 'msg'>>(
  body: Answer | null,
  token: string,
  { refused, quiet }: { refused?: () => void; quiet?: boolean } = {},
): Promise<Answer | undefined> {
  if (sessionToken.value !== token) return never
  if (body && String(body.code) === '1000') return body
  if (body?.code === 1002 || body?.code === 1004) {
    requestEvents.emit('sessionOver', { token, text: body.msg })
    return never
  }
  if (body?.code === 1001) refused?.()
  if (!quiet) requestEvents.emit('failed', [body?.msg || noAnswer])
}

export const get = <Data = unknown, Row = unknown>(url: string, data?: unknown) =>
  request<Data, Row>({ url, data })

export const post = <Data = unknown, Row = unknown>(url: string, data?: unknown) =>
  request<Data, Row>({ url, data, method: 'POST' })

/** Sends the fields form-encoded instead of as JSON. */
export const postForm = <Data = unknown, Row = unknown>(url: string, data?: unknown) =>
  request<Data, Row>({ url, data, method: 'POST', contentType: 'formData' })

export const put = <Data = unknown, Row = unknown>(url: string, data?: unknown) =>
  request<Data, Row>({ url, data, method: 'PUT' })

export const del = <Data = unknown, Row = unknown>(url: string, data?: unknown) =>
  request<Data, Row>({ url, data, method: 'DELETE' })

/** Path segments from outside: `path('/comment/v1', id)`. A list becomes one segment joined by ",". */
export const path = (base: string, ...segments: unknown[]) =>
  [base, ...segments.map(segment => [segment].flat().map(String).map(encodeURIComponent).join(','))].join('/')

type Callback = (url?: string, data?: unknown, success?: (data: never) => void, failure?: () => void) => void

const withCallbacks =
  (method: string): Callback =>
  (url = '', data, success, failure) => {
    void request({ url, data, method }).then(answer =>
      answer?.code === 1000 ? success?.(answer.data as never) : failure?.(),
    )
  }

/** The same with callbacks in place of promises. */
export const http = {
  get: withCallbacks('get'),
  post: withCallbacks('post'),
  put: withCallbacks('put'),
  delete: withCallbacks('delete'),
}
