import { randomBytes } from 'node:crypto'
import type { Base } from './base'
import { write } from './storage/database'

interface CodeValues {
  captcha: string
  sms: { phonenumber: string; code: string }
  /** Id of an account that the user can choose after signing in with WeChat. */
  company: string
  /** Id of a WeChat account that has no phone number yet. */
  weChat: string
  /** A file of the drive, for the page that shows it: the session token must not appear in an address. */
  file: string
  /** A report that is shown on a page of its own, and the `userId` of its reader. */
  report: { id: string; reader: string }
  /** A project whose plan is shown as a spreadsheet, and the `userId` of its reader. */
  project: { id: string; reader: string }
}

const minutes = 60_000
/**
 * How long codes are valid, in ms, and how often they can be tried: people ask an administrator for an SMS code, and
 * may mistype it. Whoever binds a WeChat account asks for it after signing in there.
 */
const limits = {
  captcha: { lifetime: 5 * minutes, tries: 1 },
  sms: { lifetime: 30 * minutes, tries: 5 },
  company: { lifetime: 5 * minutes, tries: 1 },
  weChat: { lifetime: 40 * minutes, tries: 1 },
  file: { lifetime: minutes, tries: 1 },
  report: { lifetime: minutes, tries: 1 },
  project: { lifetime: minutes, tries: 1 },
}

/** Codes for captchas, SMS, WeChat sign-in, and pages that open without a session. */
export class OneTimeCodes {
  constructor(private readonly base: Base) {
    base.db.exec(`create table if not exists one_time_codes (
      id text primary key, kind text not null, meaning text not null, tries integer not null, expires integer not null
    );
    create index if not exists one_time_codes_expires on one_time_codes (expires)`)
  }

  issue<Kind extends keyof CodeValues>(kind: Kind, meaning: CodeValues[Kind]) {
    const { db, now } = this.base
    const { lifetime, tries } = limits[kind]
    const id = randomBytes(18).toString('base64url')
    write(db, 'delete from one_time_codes where expires <= ?', now())
    write(
      db,
      'insert into one_time_codes (id, kind, meaning, tries, expires) values (?, ?, ?, ?, ?)',
      ...[id, kind, JSON.stringify(meaning), tries, now() + lifetime],
    )
    return id
  }

  /**
   * Returns the meaning of a code, which can't be used again. Returns undefined if the code is unknown or expired, or
   * if `matches` rejects it.
   */
  redeem<Kind extends keyof CodeValues>(
    kind: Kind,
    id: string,
    matches: (meaning: CodeValues[Kind]) => boolean = () => true,
  ): CodeValues[Kind] | undefined {
    const { db, now } = this.base
    const row = db
      .prepare('select meaning, tries from one_time_codes where id = ? and kind = ? and expires > ?')
      .get(id, kind, now()) as { meaning: string; tries: number } | undefined
    if (!row) return
    const meaning = JSON.parse(row.meaning) as CodeValues[Kind]
    const isMatch = matches(meaning)
    if (isMatch || row.tries <= 1) write(db, 'delete from one_time_codes where id = ?', id)
    else write(db, 'update one_time_codes set tries = tries - 1 where id = ?', id)
    return isMatch ? meaning : undefined
  }
}
