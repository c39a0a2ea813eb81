import { createHash, randomBytes } from 'node:crypto'
import type { Base } from './base'
import { addColumn } from './database'

const hour = 3600_000
/** A session ends 30 days after its last use. */
const lifetime = 30 * 24 * hour
const hash = (token: string) => createHash('sha256').update(token).digest('hex')

interface Row {
  user: string
  expires: number
  former: string | null
}

/**
 * Who is signed in. A session is known by its token's hash, and only that is kept: a copy of the database opens
 * none.
 */
export class Sessions {
  /** What ends with a session: its open connections. */
  private readonly endings = new Map<string, Set<() => void>>()

  constructor(private readonly services: Base) {
    services.db.exec(`create table if not exists sessions (
      hash text primary key, user text not null, expires integer not null
    );
    create index if not exists sessions_of_user on sessions (user);
    create index if not exists sessions_expires on sessions (expires);
    create table if not exists session_changes (hash text primary key, former text not null);`)
    addColumn(services.db, 'sessions', 'guest integer not null default 0')
  }

  /** The session of the token `instead` ends with the first use of the new one: until then its answer may be lost. */
  start(userId: string, instead?: string) {
    const token = randomBytes(32).toString('base64url')
    const now = this.services.now()
    this.run('delete from sessions where expires <= ?', now)
    this.run(
      'insert into sessions (hash, user, expires) values (?, ?, ?)',
      hash(token),
      userId,
      now + lifetime,
    )
    if (instead)
      this.run('insert into session_changes (hash, former) values (?, ?)', hash(token), hash(instead))
    return token
  }

  /** For whoever comes without an account of their own. */
  startForGuest(userId: string) {
    const token = this.start(userId)
    this.run('update sessions set guest = 1 where hash = ?', hash(token))
    return token
  }

  /** Guests share an account: they read, and change nothing. */
  isGuests = (id: string) =>
    !!this.services.db.prepare('select 1 from sessions where hash = ? and guest').get(id)

  idOf = hash

  userOf = (token: string) => this.use(hash(token))

  /** The user's id, or nothing when the session is over. Use renews it. */
  use(id: string) {
    const now = this.services.now()
    const row = this.services.db
      .prepare(
        `select user, expires, (select former from session_changes where hash = sessions.hash) as former
          from sessions where hash = ? and expires > ?`,
      )
      .get(id, now) as Row | undefined
    if (!row) return
    if (row.expires < now + lifetime - hour)
      this.run('update sessions set expires = ? where hash = ?', now + lifetime, id)
    if (row.former) {
      this.run('delete from session_changes where hash = ?', id)
      this.end(row.former)
    }
    return row.user
  }

  /** Whether it stands. To ask does not renew it. */
  isOpen = (id: string) =>
    !!this.services.db
      .prepare('select 1 from sessions where hash = ? and expires > ?')
      .get(id, this.services.now())

  /** `ending` runs when the session ends, unless the returned function was called before. */
  onEnd(id: string, ending: () => void) {
    const endings = this.endings.get(id) ?? new Set()
    this.endings.set(id, endings.add(ending))
    return () => {
      endings.delete(ending)
      if (!endings.size && this.endings.get(id) === endings) this.endings.delete(id)
    }
  }

  endAllOf(userId: string) {
    const rows = this.services.db.prepare('select hash from sessions where user = ?').all(userId)
    for (const row of rows) this.end((row as { hash: string }).hash)
  }

  /** Whoever has the id can end the session, and do nothing else with it. */
  end(id: string) {
    this.run('delete from sessions where hash = ?', id)
    this.endings.get(id)?.forEach(ending => ending())
  }

  private run(sql: string, ...values: unknown[]) {
    this.services.db.prepare(sql).run(values)
  }
}
