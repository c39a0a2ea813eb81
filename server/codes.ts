import { randomBytes } from 'node:crypto'
import type { Base } from './base'

/** What a code stands for, by its kind. */
interface Meanings {
  /** The letters of a picture. */
  captcha: string
  sms: { phonenumber: string; code: string }
  /** The account in one of the companies that the user chooses from after a WeChat sign-in. */
  company: string
  /** A WeChat identity that waits for its phone number. */
  weChat: string
  /** A file of the drive, for the page that shows it: an address must not carry the session's token. */
  file: string
  /** A report that the app does not show itself, for its page, and the `userId` of who reads it. */
  report: { id: string; reader: string }
  /** The same for a project whose plan is a sheet. */
  project: { id: string; reader: string }
}

const minutes = 60_000
/** How long a code holds, and how often it can be tried: a mistyped SMS code may be corrected. */
const limits = {
  captcha: { lifetime: 5 * minutes, tries: 1 },
  sms: { lifetime: 5 * minutes, tries: 5 },
  company: { lifetime: 5 * minutes, tries: 1 },
  weChat: { lifetime: 10 * minutes, tries: 1 },
  file: { lifetime: minutes, tries: 1 },
  report: { lifetime: minutes, tries: 1 },
  project: { lifetime: minutes, tries: 1 },
}

/** Short-lived proofs, each good for one use. */
export class Codes {
  constructor(private readonly services: Base) {
    services.db.exec(`create table if not exists one_time_codes (
      id text primary key, kind text not null, meaning text not null, tries integer not null, expires integer not null
    );
    create index if not exists one_time_codes_expires on one_time_codes (expires)`)
  }

  give<Kind extends keyof Meanings>(kind: Kind, meaning: Meanings[Kind]) {
    const { db, now } = this.services
    const { lifetime, tries } = limits[kind]
    const id = randomBytes(18).toString('base64url')
    db.prepare('delete from one_time_codes where expires <= ?').run(now())
    db.prepare('insert into one_time_codes (id, kind, meaning, tries, expires) values (?, ?, ?, ?, ?)').run(
      ...[id, kind, JSON.stringify(meaning), tries, now() + lifetime],
    )
    return id
  }

  /** Uses a code up and tells what it stood for; nothing when it is unknown, over, or does not fit. */
  take<Kind extends keyof Meanings>(
    kind: Kind,
    id: string,
    fits: (meaning: Meanings[Kind]) => boolean = () => true,
  ): Meanings[Kind] | undefined {
    const { db, now } = this.services
    const row = db
      .prepare('select meaning, tries from one_time_codes where id = ? and kind = ? and expires > ?')
      .get(id, kind, now()) as { meaning: string; tries: number } | undefined
    if (!row) return
    const meaning = JSON.parse(row.meaning) as Meanings[Kind]
    const right = fits(meaning)
    if (right || row.tries <= 1) db.prepare('delete from one_time_codes where id = ?').run(id)
    else db.prepare('update one_time_codes set tries = tries - 1 where id = ?').run(id)
    return right ? meaning : undefined
  }
}
