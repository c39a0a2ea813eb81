import type { Context } from 'hono'
import type { z } from 'zod'
import type { Page } from '../src/api/records/common'

/** A request that the user may not make or that can't be understood. The text is shown to the user. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly code = 1001,
  ) {
    super(message)
  }
}

export const sessionOver = () => new Refused('请重新登录，登录已过期', 1002)

/** The answer of a request that went well. */
export const ok = (c: Context, data: unknown = null) => c.json({ code: 1000, msg: '操作成功', data })

/** Lists that the app reads from `rows` and `total`. */
export const rows = (c: Context, { list, total }: Page<unknown>) =>
  c.json({ code: 1000, msg: '查询成功', rows: list, total })

/** What someone outside has written as JSON; nothing when it is none. */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** The request's JSON body, checked. Fields that the schema does not name are dropped. */
export async function body<Schema extends z.ZodType>(c: Context, schema: Schema): Promise<z.output<Schema>> {
  if (c.req.header('Content-Type')?.startsWith('multipart/')) throw new Refused('参数格式错误')
  const text = await c.req.text()
  const value = text ? readJson(text) : {}
  if (value === undefined) throw new Refused('参数格式错误')
  const result = schema.safeParse(value)
  if (!result.success) {
    const [issue] = result.error.issues
    throw new Refused(`参数错误：${issue.path.join('.') || '内容'}`)
  }
  return result.data
}
