import { setImmediate } from 'node:timers/promises'
import type { MiddlewareHandler } from 'hono'

let last = Promise.resolve()

/**
 * Lets requests in one by one, and whatever else waits between them: on a Monday morning a whole company signs
 * in, and a captcha alone takes 3 ms.
 */
export const inTurn: MiddlewareHandler = async (_, next) => {
  last = last.then(() => setImmediate())
  await last
  await next()
}
