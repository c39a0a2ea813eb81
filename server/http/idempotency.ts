import type { Context, MiddlewareHandler } from 'hono'
import type { Base } from '../base'
import { addColumn, afterCommit } from '../storage/database'
import { Refused } from './refused'
import type { Sessions } from '../sessions'

/** How long phones wait for a response, in ms. */
const responseTimeout = 60_000
/** How long responses are stored, in ms. Phones keep the key of a request for an hour. */
const responseLifetime = 2 * 3600_000
/** Lifetime of responses to forms, in ms. A form without a response on Friday evening may stay open until Monday. */
const formResponseLifetime = 4 * 24 * 3600_000

/** The idempotency key. Forms add a hash of their content and the time of the submit, separated by ";". */
export const idempotencyHeader = 'Idempotency-Key'

/** Whether the request is an upload, whose body is read as a stream. */
export const isMultipart = ({ req }: Context) =>
  !!req.header('Content-Type')?.startsWith('multipart/form-data')

export interface IdempotentRequest {
  /** User, method, path and idempotency key: the same for all retries. */
  key: string
  /**
   * Hash of a form's content: users may edit a form and submit it again before they know that it was saved. Empty for
   * other requests.
   */
  contentHash: string
  /** When the user submitted the form, by the phone's clock: an older submit may arrive after a newer one. */
  sentAt: number
}

/** For responses with a session token, in ms. Sign-in codes only work once, so a retry needs the response. */
const secretResponseLifetime = 5 * 60_000

interface StoredResponse {
  answer: string
  text: string
  sent: number
}

/** Responses to requests that have changed something, for retries. */
export class StoredResponses {
  /** Responses with session tokens, which are never written to the disk. */
  private readonly secretResponses = new Map<string, StoredResponse & { expiresAt: number }>()

  constructor(private readonly base: Base) {
    const { db } = base
    db.exec(`create table if not exists answers (request text primary key, answer text not null, until integer not null);
      create index if not exists answers_until on answers (until)`)
    addColumn(db, 'answers', "text text not null default ''")
    addColumn(db, 'answers', 'sent integer not null default 0')
  }

  /** Returns the stored response. `isNewer` means that the user has edited the form since, and submitted it again. */
  find({ key, contentHash, sentAt }: IdempotentRequest) {
    const { db, now } = this.base
    const secret = this.secretResponses.get(key)
    const stored =
      secret && secret.expiresAt > now()
        ? secret
        : (db
            .prepare('select answer, text, sent from answers where request = ? and until > ?')
            .get(key, now()) as StoredResponse | undefined)
    if (!stored) return
    return { answer: stored.answer, isNewer: stored.text !== contentHash && stored.sent < sentAt }
  }

  keepSecret({ key, contentHash: text, sentAt: sent }: IdempotentRequest, answer: string) {
    const now = this.base.now()
    for (const [otherKey, { expiresAt }] of this.secretResponses)
      if (expiresAt <= now) this.secretResponses.delete(otherKey)
    const response = { answer, text, sent, expiresAt: now + secretResponseLifetime }
    afterCommit(this.base.db, () => this.secretResponses.set(key, response))
  }

  keep({ key, contentHash, sentAt }: IdempotentRequest, answer: string) {
    const { db, now } = this.base
    db.prepare('delete from answers where until <= ?').run(now())
    db.prepare(
      'insert or replace into answers (request, answer, until, text, sent) values (?, ?, ?, ?, ?)',
    ).run(key, answer, now() + (contentHash ? formResponseLifetime : responseLifetime), contentHash, sentAt)
  }
}

/**
 * Answers an idempotent retry with the response to the first request, also while the first request is still running.
 * Only `change` stores responses: reads run again, and so do refused requests, which have changed nothing.
 */
export function replayResponses({
  storedResponses,
  sessions,
  now,
}: {
  storedResponses: StoredResponses
  sessions: Sessions
  now: () => number
}): MiddlewareHandler<{ Variables: { request?: IdempotentRequest } }> {
  /** Requests that are still running, with the retries that wait for their responses. */
  const inProgress = new Map<
    string,
    { contentHash: string; retries: ((answer: Promise<string>) => void)[] }
  >()

  return async (c, next) => {
    const [idempotencyKey, contentHash = '', sentAt] = (c.req.header(idempotencyHeader) ?? '').split(';')
    const token = c.req.header('Authorization') ?? ''
    // Guests only read: storing their responses would let them fill the disk with copies of long articles.
    if (!idempotencyKey || sessions.isGuest(sessions.idOf(token))) return next()
    const userId = sessions.userIdOf(token) ?? ''
    const key = [userId, c.req.method, c.req.path, idempotencyKey.slice(0, 64)].join(' ')
    const request = { key, contentHash: contentHash.slice(0, 64), sentAt: Number(sentAt) || 0 }
    // Phones retry an upload when the connection breaks. The retry can't wait for the first upload, which may never
    // end.
    const isUpload = isMultipart(c)
    const startedAt = now()
    // The connection may break in the middle of a body. Retries only wait for requests that have fully arrived.
    if (!isUpload) await c.req.text()
    // The user has seen an error by now, and may have saved something else since.
    if (now() - startedAt > responseTimeout) throw new Refused('网络异常，请重试')
    const firstRequest = isUpload ? undefined : inProgress.get(key)
    const firstAnswer =
      firstRequest && (await new Promise<string>(resolve => firstRequest.retries.push(resolve)))
    const stored = storedResponses.find(request)
    // Retries that waited for the first request also get responses that are not stored: those to reads, and refusals.
    const answer = stored
      ? !stored.isNewer && stored.answer
      : firstRequest?.contentHash === request.contentHash && firstAnswer
    if (answer) {
      // Phones only read the response after sending the body.
      if (isUpload) await c.req.raw.body?.pipeTo(new WritableStream())
      return c.body(answer, 200, { 'Content-Type': 'application/json' })
    }

    c.set('request', request)
    const retries: ((answer: Promise<string>) => void)[] = []
    inProgress.set(key, { contentHash: request.contentHash, retries })
    await next()
    inProgress.delete(key)
    // Responses may be long, so they are only copied if a retry waits.
    if (retries.length) {
      const answer = c.res.clone().text()
      for (const resolve of retries) resolve(answer)
    }
  }
}
