import mitt from 'mitt'
import { networkTimeout, serverConfig } from '@/platform/settings'
import { sessionToken } from './currentSession'
import { refusalListener } from './refusals'
import { captureForm, trackRequest } from './idempotency'

/** Response of the company server. `code` 1000: success, 1002 and 1004: the session has ended. */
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
  /** "json" parses the response as JSON. With any other value it stays text. */
  dataType?: string
  contentType?: 'formData'
  baseUrl?: string
  /** Errors aren't shown, and changes aren't retried. */
  quiet?: boolean
  /** Set for a GET that changes data. */
  writes?: boolean
  /** In ms. Without it, changes that time out aren't retried. */
  timeout?: number
  keepalive?: boolean
}

/** Events of failed requests. Their listeners show the errors and end the session. */
export const requestEvents = mitt<{
  /** Texts to show one after the other. */
  failed: string[]
  /** The server has refused a change. */
  refused: void
  sessionOver: { token: string; text?: string }
}>()

const networkErrorText = '网络错误，请重试！'

/** Delays before retries, in ms. Idempotency keys keep the server from running a change twice. */
const retryDelays = [1000, 3000]

/** Leaves out fields without a value, and joins lists by ",". */
function encodeForm(data: unknown) {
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

const neverSettles = new Promise<never>(() => {})

/**
 * Sends a request. Returns the whole response, or nothing after an error. Never settles after the end of the session,
 * since the next session must not get old responses.
 */
export async function request<Data = unknown, Row = unknown>(
  description: RequestDescription = {},
): Promise<ServerResponse<Data, Row> | undefined> {
  const { url = '', data, dataType = 'json', contentType, quiet, timeout, keepalive } = description
  const { baseUrl = serverConfig.apiBaseUrl } = description
  const method = (description.method ?? 'GET').toUpperCase()
  const isGet = method === 'GET'
  const isForm = contentType === 'formData'
  const query = isGet ? encodeForm(data) : ''
  const writes = !isGet || !!description.writes
  const content = isGet ? undefined : isForm ? encodeForm(data) : JSON.stringify(data ?? {})
  const isCompanyServer = baseUrl === serverConfig.apiBaseUrl
  const token = sessionToken.value
  const listener = refusalListener()
  const restoreForm = captureForm()
  const onRefused = () => {
    listener?.()
    if (writes) requestEvents.emit('refused')
  }
  const tracked =
    writes && isCompanyServer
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
        signal: AbortSignal.timeout(timeout ?? networkTimeout),
        keepalive,
      })
      const text = await response.text()
      const body = dataType === 'json' ? parse<ServerResponse<Data, Row>>(text) : (text as never)
      // An error page of a proxy doesn't tell whether the server has run the request.
      tracked?.end(!!body)
      return { body }
    } catch (error) {
      tracked?.end(false)
      console.error(url, error)
      return { body: null, error: error as Error }
    }
  }

  let { body, error } = await send()
  // Requests without a session aren't retried, since a captcha is valid once. Callers decide whether to retry quiet
  // ones.
  for (const delay of tracked && token && !quiet ? retryDelays : []) {
    // Timeouts are a `TimeoutError`, in old browsers an `AbortError`.
    if (body || (error instanceof DOMException && !timeout)) break
    await new Promise(resolve => setTimeout(resolve, delay))
    if (sessionToken.value !== token || tracked?.isSuperseded()) break
    ;({ body, error } = await send())
  }
  if (!quiet) restoreForm()
  if (error && sessionToken.value === token) {
    if (!quiet) requestEvents.emit('failed', ['网络异常', networkErrorText])
    return
  }
  return checkResponse(body, token, { onRefused, quiet })
}

/** Returns a successful response. Otherwise shows the error (unless `quiet` is set) or ends the session. */
export async function checkResponse<Answer extends Pick<ServerResponse, 'code' | 'msg'>>(
  body: Answer | null,
  token: string,
  { onRefused, quiet }: { onRefused?: () => void; quiet?: boolean } = {},
): Promise<Answer | undefined> {
  if (sessionToken.value !== token) return neverSettles
  if (body && String(body.code) === '1000') return body
  if (body?.code === 1002 || body?.code === 1004) {
    requestEvents.emit('sessionOver', { token, text: body.msg })
    return neverSettles
  }
  if (body?.code === 1001) onRefused?.()
  if (!quiet) requestEvents.emit('failed', [body?.msg || networkErrorText])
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

/** Appends encoded segments to a path: `path('/comment/v1', id)`. A list becomes one segment, joined by ",". */
export const path = (base: string, ...segments: unknown[]) =>
  [base, ...segments.map(segment => [segment].flat().map(String).map(encodeURIComponent).join(','))].join('/')

type CallbackRequest = (
  url?: string,
  data?: unknown,
  success?: (data: never) => void,
  failure?: () => void,
) => void

const withCallbacks =
  (method: string): CallbackRequest =>
  (url = '', data, success, failure) => {
    void request({ url, data, method }).then(answer =>
      answer?.code === 1000 ? success?.(answer.data as never) : failure?.(),
    )
  }

export const http = {
  get: withCallbacks('get'),
  post: withCallbacks('post'),
  put: withCallbacks('put'),
  delete: withCallbacks('delete'),
}
