import { createHash, randomBytes } from 'node:crypto'
import type { Base } from './base'
import { addColumn, isStorageFailure, write } from './storage/database'

const hour = 3600_000
/** Session expiry: 30 days after the last use, in ms. */
const lifetime = 30 * 24 * hour
/** Older sessions of guests end. Otherwise, strangers could fill the disk with new ones. */
const maxGuestSessions = 100_000
const hash = (token: string) => createHash('sha256').update(token).digest('hex')

interface Row {
  user: string
  expires: number
  former: string | null
}

/** Sessions are stored by the hash of their token, so that nobody can use them with a copy of the database. */
export class Sessions {
  /** Handlers that `end` runs, by session id. */
  private readonly endHandlers = new Map<string, Set<() => void>>()

  constructor(private readonly base: Base) {
    base.db.exec(`create table if not exists sessions (
      hash text primary key, user text not null, expires integer not null
    );
    create index if not exists sessions_of_user on sessions (user);
    create index if not exists sessions_expires on sessions (expires);
    create table if not exists session_changes (hash text primary key, former text not null);`)
    addColumn(base.db, 'sessions', 'guest integer not null default 0')
  }

  /**
   * Creates a session and returns its token. The session of `replacedToken` ends when the new one is first used,
   * since the response with the new token may get lost.
   */
  start(userId: string, replacedToken?: string) {
    const token = randomBytes(32).toString('base64url')
    const now = this.base.now()
    this.run('delete from sessions where expires <= ?', now)
    this.run(
      'insert into sessions (hash, user, expires) values (?, ?, ?)',
      hash(token),
      userId,
      now + lifetime,
    )
    if (replacedToken)
      this.run('insert into session_changes (hash, former) values (?, ?)', hash(token), hash(replacedToken))
    return token
  }

  startForGuest(userId: string) {
    const token = this.start(userId)
    this.run('update sessions set guest = 1 where hash = ?', hash(token))
    this.run(
      'delete from sessions where guest and rowid <= (select max(rowid) from sessions) - ?',
      maxGuestSessions,
    )
    return token
  }

  /** Guests share an account, and can only make minor changes. */
  isGuest = (id: string) => !!this.base.db.prepare('select 1 from sessions where hash = ? and guest').get(id)

  /** Whether guests use the account. Then everybody can find its password in the app. */
  hasGuests = (userId: string) =>
    !!this.base.db.prepare('select 1 from sessions where user = ? and guest').get(userId)

  idOf = hash

  userIdOf = (token: string) => this.use(hash(token))

  /** Returns the `userId`, or undefined if the session has ended or expired. Extends the session. */
  use(id: string) {
    const now = this.base.now()
    const row = this.base.db
      .prepare(
        `select user, expires, (select former from session_changes where hash = sessions.hash) as former
          from sessions where hash = ? and expires > ?`,
      )
      .get(id, now) as Row | undefined
    if (!row) return
    try {
      if (row.expires < now + lifetime - hour)
        this.run('update sessions set expires = ? where hash = ?', now + lifetime, id)
      if (row.former) {
        this.run('delete from session_changes where hash = ?', id)
        this.end(row.former)
      }
    } catch (error) {
      // With a full disk, users can still read.
      if (!isStorageFailure(error)) throw error
    }
    return row.user
  }

  /** Unlike `use`, this does not extend the session. */
  isValid = (id: string) =>
    !!this.base.db.prepare('select 1 from sessions where hash = ? and expires > ?').get(id, this.base.now())

  /** Runs the handler when the session is ended, but not when it expires. Returns a function that removes it. */
  onEnd(id: string, handler: () => void) {
    const handlers = this.endHandlers.get(id) ?? new Set()
    this.endHandlers.set(id, handlers.add(handler))
    return () => {
      handlers.delete(handler)
      if (!handlers.size && this.endHandlers.get(id) === handlers) this.endHandlers.delete(id)
    }
  }

  endAllOf(userId: string) {
    const rows = this.base.db.prepare('select hash from sessions where user = ?').all(userId)
    for (const row of rows) this.end((row as { hash: string }).hash)
  }

  /** Takes the id, so that phones can end a session whose token they dropped. */
  end(id: string) {
    this.run('delete from sessions where hash = ?', id)
    this.endHandlers.get(id)?.forEach(handler => handler())
  }

  private run(sql: string, ...values: unknown[]) {
    write(this.base.db, sql, ...values)
  }
}
