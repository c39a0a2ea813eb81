import type { MiddlewareHandler } from 'hono'
import type { Base } from './base'
import type { Sessions } from './sessions'

/** Phones repeat a request for an hour. */
const keptFor = 2 * 3600_000

/** What phones call the mark that a repeated request has in common with the first one. */
export const markHeader = 'Idempotency-Key'

/** The answers to requests that have changed something, for phones that did not get them. */
export class Repeats {
  constructor(private readonly base: Base) {
    base.db
      .exec(`create table if not exists answers (request text primary key, answer text not null, until integer not null);
      create index if not exists answers_until on answers (until)`)
  }

  answerTo(request: string) {
    const { db, now } = this.base
    const row = db.prepare('select answer from answers where request = ? and until > ?').get(request, now())
    return (row as { answer: string } | undefined)?.answer
  }

  keep(request: string, answer: string) {
    const { db, now } = this.base
    db.prepare('delete from answers where until <= ?').run(now())
    db.prepare('insert or replace into answers values (?, ?, ?)').run(request, answer, now() + keptFor)
  }
}

/**
 * Answers a repeated request as the first one, also while that is still at work. `change` keeps the answers: what
 * only reads is read anew, and a refusal has changed nothing, so the same may be tried again.
 */
export function answerOnce({
  repeats,
  sessions,
}: {
  repeats: Repeats
  sessions: Sessions
}): MiddlewareHandler<{ Variables: { request?: string } }> {
  /** What waits for the answer to a request that is still at work. */
  const underWay = new Map<string, ((answer: Promise<string>) => void)[]>()

  return async (c, next) => {
    const mark = c.req.header(markHeader)
    if (!mark) return next()
    const user = sessions.userOf(c.req.header('Authorization') ?? '') ?? ''
    const request = [user, c.req.method, c.req.path, mark.slice(0, 64)].join(' ')
    // A phone sends a file again when its line is gone: the first try won't end then, but may have ended before.
    const isUpload = !!c.req.header('Content-Type')?.startsWith('multipart/form-data')
    const waiting = isUpload ? undefined : underWay.get(request)
    const first = waiting ? new Promise<string>(resolve => waiting.push(resolve)) : repeats.answerTo(request)
    if (first !== undefined) {
      // Phones read no answer while they send.
      if (isUpload) await c.req.raw.body?.pipeTo(new WritableStream())
      return c.body(await first, 200, { 'Content-Type': 'application/json' })
    }

    c.set('request', request)
    const repetitions: ((answer: Promise<string>) => void)[] = []
    underWay.set(request, repetitions)
    await next()
    underWay.delete(request)
    // Most answers nobody else waits for, and some are long.
    if (repetitions.length) {
      const answer = c.res.clone().text()
      for (const take of repetitions) take(answer)
    }
  }
}
