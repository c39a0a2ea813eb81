import { createHash, randomBytes } from 'node:crypto'
import type { Services } from './services'

const lifetime = 30 * 24 * 3600_000
const hash = (token: string) => createHash('sha256').update(token).digest('hex')

/** Who is signed in. Only a token's hash is kept: a copy of the database opens no session. */
export class Sessions {
  constructor(private readonly services: Pick<Services, 'db' | 'now'>) {
    services.db.exec(`create table if not exists sessions (
      hash text primary key, user text not null, expires integer not null
    )`)
  }

  start(userId: string) {
    const token = randomBytes(32).toString('base64url')
    this.services.db
      .prepare('insert into sessions (hash, user, expires) values (?, ?, ?)')
      .run(hash(token), userId, this.services.now() + lifetime)
    return token
  }

  /** The user's id, or nothing when the session is over. */
  userOf(token: string) {
    const row = this.services.db
      .prepare('select user from sessions where hash = ? and expires > ?')
      .get(hash(token), this.services.now()) as { user: string } | undefined
    return row?.user
  }

  end(token: string) {
    this.services.db.prepare('delete from sessions where hash = ?').run(hash(token))
  }

  endAllOf(userId: string) {
    this.services.db.prepare('delete from sessions where user = ?').run(userId)
  }
}
