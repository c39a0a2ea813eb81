import type { Context, MiddlewareHandler } from 'hono'
import type { Base } from './base'
import { addColumn } from './database'
import { Refused } from './refused'
import type { Sessions } from './sessions'

/** Milliseconds that a phone waits for an answer. */
const patience = 60_000
/** Milliseconds: phones repeat a request for an hour. */
const keptFor = 2 * 3600_000
/** A form that got no answer on a Friday evening may stand open until Monday. */
const formKeptFor = 4 * 24 * 3600_000

/** What phones call the mark that a repeated request has in common with the first one. */
export const markHeader = 'Idempotency-Key'

/** Such a request is read while it comes, not before. */
export const bringsFile = ({ req }: Context) =>
  !!req.header('Content-Type')?.startsWith('multipart/form-data')

/** A request that may come again. */
export interface Marked {
  /** Its user and its mark: the same for all repetitions. */
  request: string
  /** A digest of what a form says: until the user knows that it is saved, they may change it and send it again. */
  text: string
  /** When they sent it, by their phone's clock: an older text may arrive behind a newer one. */
  sentAt: number
}

/** Milliseconds: the code with which somebody signs in holds once, and its answer may get lost. */
const secretFor = 5 * 60_000

interface Kept {
  answer: string
  text: string
  sent: number
}

/** The answers to requests that have changed something, for phones that did not get them. */
export class Repeats {
  /** Those with a token: they lie on no disk. */
  private readonly secrets = new Map<string, Kept & { until: number }>()

  constructor(private readonly base: Base) {
    const { db } = base
    db.exec(`create table if not exists answers (request text primary key, answer text not null, until integer not null);
      create index if not exists answers_until on answers (until)`)
    addColumn(db, 'answers', "text text not null default ''")
    addColumn(db, 'answers', 'sent integer not null default 0')
  }

  /** `isNewer`: the user has changed the form since, and wants that saved. */
  answerTo({ request, text, sentAt }: Marked) {
    const { db, now } = this.base
    const secret = this.secrets.get(request)
    const known =
      secret && secret.until > now()
        ? secret
        : (db
            .prepare('select answer, text, sent from answers where request = ? and until > ?')
            .get(request, now()) as Kept | undefined)
    if (!known) return
    return { answer: known.answer, isNewer: known.text !== text && known.sent < sentAt }
  }

  keepSecret({ request, text, sentAt: sent }: Marked, answer: string) {
    const now = this.base.now()
    for (const [other, { until }] of this.secrets) if (until <= now) this.secrets.delete(other)
    this.secrets.set(request, { answer, text, sent, until: now + secretFor })
  }

  keep({ request, text, sentAt }: Marked, answer: string) {
    const { db, now } = this.base
    db.prepare('delete from answers where until <= ?').run(now())
    db.prepare(
      'insert or replace into answers (request, answer, until, text, sent) values (?, ?, ?, ?, ?)',
    ).run(request, answer, now() + (text ? formKeptFor : keptFor), text, sentAt)
  }
}

/**
 * Answers a repeated request as the first one, also while that is still at work. `change` keeps the answers: what
 * only reads is read anew, and a refusal has changed nothing, so the same may be tried again.
 */
export function answerOnce({
  repeats,
  sessions,
  now,
}: {
  repeats: Repeats
  sessions: Sessions
  now: () => number
}): MiddlewareHandler<{ Variables: { request?: Marked } }> {
  /** What waits for the answer to a request that is still at work. */
  const underWay = new Map<string, { text: string; repetitions: ((answer: Promise<string>) => void)[] }>()

  return async (c, next) => {
    const [mark, text = '', sentAt] = (c.req.header(markHeader) ?? '').split(';')
    if (!mark) return next()
    const user = sessions.userOf(c.req.header('Authorization') ?? '') ?? ''
    const request = [user, c.req.method, c.req.path, mark.slice(0, 64)].join(' ')
    const marked = { request, text: text.slice(0, 64), sentAt: Number(sentAt) || 0 }
    // A phone sends a file again when its line is gone: the first try won't end then, but may have ended before.
    const isUpload = bringsFile(c)
    const start = now()
    // The line may have broken when half of it had come: repetitions only wait for what has come whole.
    if (!isUpload) await c.req.text()
    // Its user was told that it failed, and may have saved something else since.
    if (now() - start > patience) throw new Refused('网络异常，请重试')
    const first = isUpload ? undefined : underWay.get(request)
    const firstAnswer = first && (await new Promise<string>(resolve => first.repetitions.push(resolve)))
    const known = repeats.answerTo(marked)
    // Questions and refusals are not kept: they answer whoever asked the same meanwhile.
    const answer = known ? !known.isNewer && known.answer : first?.text === marked.text && firstAnswer
    if (answer) {
      // Phones read no answer while they send.
      if (isUpload) await c.req.raw.body?.pipeTo(new WritableStream())
      return c.body(answer, 200, { 'Content-Type': 'application/json' })
    }

    c.set('request', marked)
    const repetitions: ((answer: Promise<string>) => void)[] = []
    underWay.set(request, { text: marked.text, repetitions })
    await next()
    underWay.delete(request)
    // Most answers nobody else waits for, and some are long.
    if (repetitions.length) {
      const answer = c.res.clone().text()
      for (const take of repetitions) take(answer)
    }
  }
}
