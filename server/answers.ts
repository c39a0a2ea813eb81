import type { Context, MiddlewareHandler } from 'hono'
import { stream } from 'hono/streaming'
import { z } from 'zod'
import type { Page } from '../src/api/records/common'
import type { SessionUser } from '../src/api/records/session'
import { breathe } from '../src/app/timing'
import { fieldNames } from './fieldNames'
import { guestsOnlyRead, Refused } from './refused'
import { withLimits } from './records'
import type { CompanyEnv } from './services'

export { Refused }

export const sessionOver = () => new Refused('请重新登录，登录已过期', 1002)

const success = (data: unknown = null) => ({ code: 1000, msg: '操作成功', data })

/** Its length says whether packing it pays off. */
const json = (c: Context, text: string) =>
  c.body(text, 200, { 'Content-Type': 'application/json', 'Content-Length': `${Buffer.byteLength(text)}` })

/** The answer of a request that went well. */
export const ok = (c: Context, data?: unknown) => json(c, JSON.stringify(success(data)))

/** Characters that go out at once. */
const portion = 50_000

/** The same with JSON text as its data. It goes out in the pieces in which it is made: megabytes take too long in one go. */
export function okText(
  c: Context,
  pieces: Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>,
) {
  c.header('Content-Type', 'application/json')
  return stream(c, async answer => {
    let text = '{"code":1000,"msg":"操作成功","data":'
    for await (const piece of pieces) {
      // The phone is gone, or its user has asked for something else.
      if (answer.aborted) return
      if (typeof piece === 'string') text += piece
      if (typeof piece === 'string' && text.length < portion) continue
      await answer.write(text)
      text = ''
      if (typeof piece !== 'string') await answer.write(piece)
    }
    await answer.write(`${text}}`)
  })
}

/** JSON of an object with one more field, whose text comes in pieces. */
export async function* withField(object: object, name: string, pieces: AsyncIterable<string>) {
  const others = JSON.stringify(object).slice(1, -1)
  yield `{${others && `${others},`}"${name}":`
  yield* pieces
  yield '}'
}

/** JSON of a list that is made entry by entry: others get their turn in between. */
export async function* listText(entries: Iterable<object>) {
  let mark = '['
  for (const entry of entries) {
    yield mark + JSON.stringify(entry)
    mark = ','
    await breathe()
  }
  yield mark === '[' ? '[]' : ']'
}

/** JSON of a page whose entries are made one by one: of a hundred pages at once, whole ones filled a gigabyte. */
export const pageText = ({ list, ...page }: { list: Iterable<object> }) =>
  withField(page, 'list', listText(list))

/** Before a sign-in nobody is a guest. */
function refuseGuests(c: Context<CompanyEnv>) {
  const { sessions } = c.get('services')
  const token = c.get('token') as string | undefined
  if (token && sessions.isGuests(sessions.idOf(token))) throw new Refused(guestsOnlyRead)
}

/**
 * Does what a request asks for, all of it or nothing, and answers with what `work` returns. The answer is stored
 * with it: a phone that did not get it asks again, and nothing is done twice.
 * What has to be awaited comes before: all requests share one connection to the database.
 */
export function change<Saved>(
  c: Context<CompanyEnv>,
  work: () => Saved,
  {
    isSecret = false,
    isQuiet = false,
    again,
  }: {
    /** The answer has a token, which lies on no disk but the phone's. */
    isSecret?: boolean
    /** Views and the like: the user's other phones show nothing else after it, and guests leave them too. */
    isQuiet?: boolean
    /**
     * The user has changed a form that was saved already, whose answer got lost. This gets what `work` returned then,
     * and changes that instead of adding a second. It returns the same, or what has taken its place. Only that
     * may be changed without the rights of a first request: the form may name another record by now.
     */
    again?: (saved: Saved) => Saved | void
  } = {},
) {
  if (!isQuiet) refuseGuests(c)
  const { db, agenda, repeats, chat, sessions } = c.get('services')
  const request = c.get('request')
  const answer = db.transaction(() => {
    // A second try may have come while the first one was awaiting something.
    const known = request && repeats.answerTo(request)
    if (known && !known.isNewer) return known.answer
    const saved = known && again && (JSON.parse(known.answer) as { data: Saved }).data
    const result = withLimits(() => (saved ? (again!(saved) ?? saved) : work()))
    const text = JSON.stringify(success(result))
    if (request) repeats[isSecret ? 'keepSecret' : 'keep'](request, text)
    return text
  })()
  // Some of it is due at once, such as today's part of a new series. It comes behind the answer.
  setImmediate(() => agenda.run())
  const user = c.get('user') as SessionUser | undefined
  if (user && !isQuiet) chat.phones.tellOfWork(user.userCode, sessions.idOf(c.get('token')))
  if (isSecret) c.header('Cache-Control', 'no-store')
  return json(c, answer)
}

/** For `again`, once somebody else has acted on what was saved, or a mail has gone out. */
export const savedAlready = (text = '刚才已提交成功，请返回列表查看') => new Refused(text)

/**
 * For what nobody can take back: refuses a form that was saved already, whose user has changed it since. It comes
 * before the checks, which would say that a decision is made or a name is taken.
 */
export function refuseSaved(c: Context<CompanyEnv>, text?: string) {
  const request = c.get('request')
  if (request && c.get('services').repeats.answerTo(request)) throw savedAlready(text)
}

/** Lists that the app reads from `rows` and `total`. */
export const rows = (c: Context, { list, total }: Page<unknown>) =>
  json(c, JSON.stringify({ code: 1000, msg: '查询成功', rows: list, total }))

/** Lists in lists, and values in all. No form has half as many. */
const deepest = 100
const mostValues = 200_000

/** Reading takes as long as there is much in it. Characters inside texts don't count. */
function isOverfull(json: string) {
  let depth = 0
  let values = 0
  let isInText = false
  for (let index = 0; index < json.length; index++) {
    const sign = json[index]
    if (isInText && sign === '\\') index++
    else if (sign === '"') isInText = !isInText
    else if (isInText) continue
    else if (sign === ',') values++
    else if (sign === '[' || sign === '{') depth++
    else if (sign === ']' || sign === '}') depth--
    if (depth > deepest || values > mostValues) return true
  }
  return false
}

/** For what changes something without `change`. */
export const membersOnly: MiddlewareHandler<CompanyEnv> = (c, next) => {
  refuseGuests(c)
  return next()
}

/** What someone outside has written as JSON; nothing when it is none. */
export function readJson(text: string): unknown {
  if (isOverfull(text)) return
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Characters of a body that takes a turn of its own to be read, and one to be stored. */
const longBody = 50_000

/** The request's JSON body, checked. Fields that the schema does not name are dropped. */
export async function body<Schema extends z.ZodType>(c: Context, schema: Schema): Promise<z.output<Schema>> {
  if (c.req.header('Content-Type')?.startsWith('multipart/')) throw new Refused('参数格式错误')
  const text = await c.req.text()
  const isLong = text.length > longBody
  if (isLong) await breathe()
  const value = text ? readJson(text) : {}
  if (value === undefined) throw new Refused('参数格式错误')
  const form = checked(value, schema)
  // Thousands of people took a turn of their own.
  if (isLong) await breathe()
  return form
}

/** What the request's address asks for behind the "?", checked as a body is. */
export const query = <Schema extends z.ZodType>(c: Context, schema: Schema) => checked(c.req.query(), schema)

/**
 * What a request says of the list that it wants: which page, and the filters that are given here. The app sends
 * filters that nobody has set as empty texts: they count as left out.
 */
export const listQuery = <Filters extends z.ZodRawShape>(filters: Filters) =>
  z.preprocess(
    given =>
      given && typeof given === 'object'
        ? Object.fromEntries(Object.entries(given).filter(([, value]) => value !== '' && value !== null))
        : given,
    z.object({ ...filters, pageNum: z.unknown().optional(), pageSize: z.unknown().optional() }),
  )

/** The fields of a form that came with a file, checked as a body is. */
export function checked<Schema extends z.ZodType>(value: unknown, schema: Schema): z.output<Schema> {
  const result = schema.safeParse(value, { error: problemOf })
  if (result.success) return result.data
  const [{ message, path }] = result.error.issues
  throw new Refused(message, undefined, path.join('.'))
}

/** Says what to change, for schemas that have no words of their own. */
function problemOf(issue: z.core.$ZodRawIssue) {
  const name = fieldNames[String(issue.path?.findLast(part => typeof part === 'string'))]
  if (!name) return '提交的内容有误，请返回后重试'
  if (issue.input === undefined || issue.input === null || String(issue.input).trim() === '')
    return `请填写${name}`
  if (issue.code === 'too_big')
    return (
      {
        string: `${name}不能超过${issue.maximum}个字`,
        array: `${name}不能超过${issue.maximum}个`,
      }[issue.origin as string] ?? `${name}不能大于${issue.maximum}`
    )
  if (issue.code === 'too_small' && issue.origin === 'number')
    return `${name}${issue.inclusive ? '不能小于' : '必须大于'}${issue.minimum}`
  return `${name}填写有误，请修改后重试`
}
