import type { MiddlewareHandler } from 'hono'
import type { Base } from './base'
import type { Sessions } from './sessions'

/** Phones repeat a request for an hour. */
const keptFor = 2 * 3600_000

/** What phones call the mark that a repeated request has in common with the first one. */
export const markHeader = 'Idempotency-Key'

/**
 * Answers a repeated request as the first one, also while that is still at work, and does it only once.
 * A refusal has changed nothing, so the same may be tried again.
 */
export function answerOnce({ db, now, sessions }: Base & { sessions: Sessions }): MiddlewareHandler {
  db.exec(`create table if not exists answers (request text primary key, answer text not null, until integer not null);
    create index if not exists answers_until on answers (until)`)
  const underWay = new Map<string, Promise<string>>()

  const changes = db.prepare('select total_changes() as count')
  const countChanges = () => (changes.get() as { count: number }).count

  function kept(request: string) {
    const row = db.prepare('select answer from answers where request = ? and until > ?').get(request, now())
    return (row as { answer: string } | undefined)?.answer
  }

  function keep(request: string, answer: string) {
    db.prepare('delete from answers where until <= ?').run(now())
    db.prepare('insert or replace into answers values (?, ?, ?)').run(request, answer, now() + keptFor)
  }

  return async (c, next) => {
    const mark = c.req.header(markHeader)
    if (!mark) return next()
    const user = sessions.userOf(c.req.header('Authorization') ?? '') ?? ''
    const request = [user, c.req.method, c.req.path, mark.slice(0, 64)].join(' ')
    // A phone sends a file again when its line is gone: the first try won't end then, but may have ended before.
    const isUpload = !!c.req.header('Content-Type')?.startsWith('multipart/form-data')
    const first = (isUpload ? undefined : underWay.get(request)) ?? kept(request)
    if (first !== undefined) {
      // Phones read no answer while they send.
      if (isUpload) await c.req.raw.body?.pipeTo(new WritableStream())
      return c.body(await first, 200, { 'Content-Type': 'application/json' })
    }

    const before = countChanges()
    const work = next().then(() => c.res.clone().text())
    underWay.set(request, work)
    try {
      const answer = await work
      // Whoever could read the database must find no token there.
      const isSecret = c.res.headers.get('Cache-Control') === 'no-store'
      // What only read is read anew: it may be old by the time that the phone asks again.
      const hasChanged = isUpload || countChanges() > before
      if (hasChanged && !isSecret && answer.startsWith('{"code":1000,')) keep(request, answer)
    } finally {
      underWay.delete(request)
    }
  }
}
