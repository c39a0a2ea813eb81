import type { Context, MiddlewareHandler } from 'hono'
import { stream } from 'hono/streaming'
import { z } from 'zod'
import type { Page } from '../../src/api/records/common'
import type { SessionUser } from '../../src/api/records/session'
import { yieldIfNeeded } from '../../src/app/timing'
import { fieldNames } from './fieldNames'
import { signInRequired, Refused } from './refused'
import { atomic, atomicRead } from '../storage/database'
import { limitRecordLength } from '../storage/records'
import type { RouteEnv } from '../services'

export { Refused }

export const sessionExpired = () => new Refused('请重新登录，登录已过期', 1002)

const success = (data: unknown = null) => ({ code: 1000, msg: '操作成功', data })

/** Sets the length: without it, `compress` would compress short responses too. */
const json = (c: Context, text: string) =>
  c.body(text, 200, { 'Content-Type': 'application/json', 'Content-Length': `${Buffer.byteLength(text)}` })

export const ok = (c: Context, data?: unknown) => json(c, JSON.stringify(success(data)))

/** In characters. */
const chunkSize = 50_000

/**
 * Responds with `data` that is JSON text already. It is streamed, since writing megabytes at once would block the
 * server.
 */
export function okStream(
  c: Context,
  chunks: Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>,
) {
  c.header('Content-Type', 'application/json')
  return stream(c, async output => {
    let text = '{"code":1000,"msg":"操作成功","data":'
    for await (const chunk of chunks) {
      // The phone has disconnected or cancelled the request.
      if (output.aborted) return
      if (typeof chunk === 'string') text += chunk
      if (typeof chunk === 'string' && text.length < chunkSize) continue
      await output.write(text)
      text = ''
      if (typeof chunk !== 'string') await output.write(chunk)
    }
    await output.write(`${text}}`)
  })
}

/** Yields the JSON of an object with one more field, whose value is streamed. */
export async function* streamWithField(object: object, name: string, pieces: AsyncIterable<string>) {
  const otherFields = JSON.stringify(object).slice(1, -1)
  yield `{${otherFields && `${otherFields},`}"${name}":`
  yield* pieces
  yield '}'
}

/** Yields the JSON of a list entry by entry, so that other requests run in between. */
export async function* streamList(entries: Iterable<object>) {
  let separator = '['
  for (const entry of entries) {
    yield separator + JSON.stringify(entry)
    separator = ','
    await yieldIfNeeded()
  }
  yield separator === '[' ? '[]' : ']'
}

/**
 * Yields the JSON of a page entry by entry: a hundred requests at once took a gigabyte when each built its whole
 * page.
 */
export const streamPage = ({ list, ...page }: { list: Iterable<object> }) =>
  streamWithField(page, 'list', streamList(list))

/** Refuses guests, who share an account. Requests without a session, such as sign-ins, are allowed. */
function refuseGuests(c: Context<RouteEnv>) {
  const { sessions } = c.get('services')
  const token = c.get('token') as string | undefined
  if (token && sessions.isGuest(sessions.idOf(token))) throw new Refused(signInRequired)
}

/**
 * Runs `work` in a transaction and responds with its result. The response is stored in the same transaction: a retry
 * gets it again, and nothing changes twice.
 *
 * `work` can't await anything, since all requests share one database connection.
 */
export function change<Result>(
  c: Context<RouteEnv>,
  work: () => Result,
  {
    hasToken = false,
    isMinor = false,
    isReading = false,
    onResubmit,
  }: {
    /** Whether the response has a session token, which must not be written to the disk. */
    hasToken?: boolean
    /** For minor changes, such as view counts: guests may make them, and the user's other phones need not reload. */
    isMinor?: boolean
    /** Whether users also get the result if nothing can be saved, such as an article whose views are counted. */
    isReading?: boolean
    /**
     * Called when a form was edited and submitted again after a response was lost. Change the record of the previous
     * result, `saved`, instead of adding another one. Return the new result if it differs.
     *
     * The form may have another record's id by now: check permissions for that record.
     */
    onResubmit?: (saved: Result) => Result | void
  } = {},
) {
  if (!isMinor) refuseGuests(c)
  const { db, jobQueue, storedResponses, chat, sessions } = c.get('services')
  const request = c.get('request')
  const responseText = (isReading ? atomicRead : atomic)(db, () => {
    // A retry may have finished while this request was awaiting something.
    const stored = request && storedResponses.find(request)
    if (stored && !stored.isNewer) return stored.answer
    const firstResult = stored && onResubmit && (JSON.parse(stored.answer) as { data: Result }).data
    const result = limitRecordLength(() => (firstResult ? (onResubmit!(firstResult) ?? firstResult) : work()))
    const text = JSON.stringify(success(result))
    // Without a transaction, the user only reads while another program has locked the database.
    if (request && db.inTransaction) storedResponses[hasToken ? 'keepSecret' : 'keep'](request, text)
    return text
  })
  // Some jobs may be due at once, such as creating today's record of a new series. They must not delay the response.
  setImmediate(() => jobQueue.run())
  const user = c.get('user') as SessionUser | undefined
  if (user && !isMinor) chat.phones.notifyOtherPhones(user.userCode, sessions.idOf(c.get('token')))
  if (hasToken) c.header('Cache-Control', 'no-store')
  return json(c, responseText)
}

/** Refusal of a repeated form whose record can't change any more, for example since somebody has acted on it. */
export const savedAlready = (text = '刚才已提交成功，请返回列表查看') => new Refused(text)

/**
 * Refuses a form that was saved, then edited and submitted again. For changes that can't be undone. Call it before
 * other checks: these would complain that a decision was made or a name is taken.
 */
export function refuseResubmit(c: Context<RouteEnv>, text?: string) {
  const request = c.get('request')
  if (request && c.get('services').storedResponses.find(request)) throw savedAlready(text)
}

/** Responds with a list for pages that expect `rows` and `total` instead of `data`. */
export const okRows = (c: Context, { list, total }: Page<unknown>) =>
  json(c, JSON.stringify({ code: 1000, msg: '查询成功', rows: list, total }))

/** Limits for the nesting and the number of values in JSON. No form reaches half of them. */
const maxDepth = 100
const maxValues = 200_000

/** JSON takes long to parse if it has many values. The length of its texts doesn't matter. */
function isTooComplex(json: string) {
  let depth = 0
  let values = 0
  let isInText = false
  for (let index = 0; index < json.length; index++) {
    const character = json[index]
    if (isInText && character === '\\') index++
    else if (character === '"') isInText = !isInText
    else if (isInText) continue
    else if (character === ',') values++
    else if (character === '[' || character === '{') depth++
    else if (character === ']' || character === '}') depth--
    if (depth > maxDepth || values > maxValues) return true
  }
  return false
}

/** Refuses guests. Only needed for routes without `change`, which refuses guests itself. */
export const membersOnly: MiddlewareHandler<RouteEnv> = (c, next) => {
  refuseGuests(c)
  return next()
}

/** Returns undefined if the text is invalid or too complex. */
export function readJson(text: string): unknown {
  if (isTooComplex(text)) return
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** In characters. With a longer body, other requests may run before and after its validation. */
const longBodyLength = 50_000

/** Returns the validated JSON body of the request. Fields that the schema doesn't name are dropped. */
export async function body<Schema extends z.ZodType>(c: Context, schema: Schema): Promise<z.output<Schema>> {
  if (c.req.header('Content-Type')?.startsWith('multipart/')) throw new Refused('参数格式错误')
  const text = await c.req.text()
  const isLong = text.length > longBodyLength
  if (isLong) await yieldIfNeeded()
  const value = text ? readJson(text) : {}
  if (value === undefined) throw new Refused('参数格式错误')
  const form = validate(value, schema)
  // Validating thousands of people takes a while, so other requests may run before the route continues.
  if (isLong) await yieldIfNeeded()
  return form
}

export const query = <Schema extends z.ZodType>(c: Context, schema: Schema) => validate(c.req.query(), schema)

/**
 * Schema for the query of a list: page and filters. Empty texts are dropped, since the app sends them for unset
 * filters.
 */
export const listQuery = <Filters extends z.ZodRawShape>(filters: Filters) =>
  z.preprocess(
    values =>
      values && typeof values === 'object'
        ? Object.fromEntries(Object.entries(values).filter(([, value]) => value !== '' && value !== null))
        : values,
    z.object({ ...filters, pageNum: z.unknown().optional(), pageSize: z.unknown().optional() }),
  )

/** Validates any value. For JSON bodies use `body`, for queries `query`. */
export function validate<Schema extends z.ZodType>(value: unknown, schema: Schema): z.output<Schema> {
  const result = schema.safeParse(value, { error: messageFor })
  if (result.success) return result.data
  const [{ message, path }] = result.error.issues
  throw new Refused(message, undefined, path.join('.'))
}

/** Returns a message that says what to correct, for schemas without a message of their own. */
function messageFor(issue: z.core.$ZodRawIssue) {
  const label = fieldNames[String(issue.path?.findLast(part => typeof part === 'string'))]
  if (!label) return '提交的内容有误，请返回后重试'
  if (issue.input === undefined || issue.input === null || String(issue.input).trim() === '')
    return `请填写${label}`
  if (issue.code === 'too_big')
    return (
      {
        string: `${label}不能超过${issue.maximum}个字`,
        array: `${label}不能超过${issue.maximum}个`,
      }[issue.origin as string] ?? `${label}不能大于${issue.maximum}`
    )
  if (issue.code === 'too_small' && issue.origin === 'number')
    return `${label}${issue.inclusive ? '不能小于' : '必须大于'}${issue.minimum}`
  return `${label}填写有误，请修改后重试`
}
