import type Database from 'libsql'
import { atomic } from './database'

interface Entry {
  kind: string
  subject: string
  at: number
}

export const agendaTable = `create table if not exists agenda (
  kind text not null, subject text not null, at integer not null, primary key (kind, subject)
) without rowid;
create index if not exists agenda_by_time on agenda (at);`

/** The kind of an entry that stands for many others. */
const further = 'further entries'
/** So many are written at once. */
const written = 2000

/** Milliseconds that it goes on before waiting requests are answered. */
const turn = 5

/**
 * What is to happen by itself: the next record of a series, a reminder, what takes too long for one request. It
 * happens with the first request or tick of the server after its time, in the order of the times, so nothing is
 * lost while the server rests. Each entry is done wholly or stays.
 */
export class Agenda {
  private readonly handlers = new Map<string, (subject: string, at: number) => void>()
  private readonly next
  private isGoingOn = false

  constructor(
    private readonly db: Database.Database,
    private readonly now: () => number,
  ) {
    db.exec(agendaTable)
    this.on(further, (text, at) => {
      const [kind, subjects] = JSON.parse(text) as [string, string[]]
      this.forEach(kind, subjects, at)
    })
    this.next = db.prepare(`select * from agenda where at <= ? and kind in (select value from json_each(?))
      order by at limit 1`)
  }

  /** Says what happens when an entry of this kind is due. */
  on(kind: string, handle: (subject: string, at: number) => void) {
    this.handlers.set(kind, handle)
  }

  /** A subject has one time for each kind. Without a time the entry is taken away. */
  set(kind: string, subject: string, at?: number) {
    if (at === undefined)
      this.db.prepare('delete from agenda where kind = ? and subject = ?').run(kind, subject)
    else this.db.prepare('insert or replace into agenda values (?, ?, ?)').run(kind, subject, at)
  }

  /** Has the same done now for each of many, thousands too: it happens between the requests. */
  forEach(kind: string, subjects: string[], at = this.now()) {
    this.db
      .prepare('insert or replace into agenda select ?, value, ? from json_each(?)')
      .run(kind, at, JSON.stringify(subjects.slice(0, written)))
    // Tens of thousands take too long to write: what is left is one entry.
    if (subjects.length > written) this.set(further, JSON.stringify([kind, subjects.slice(written)]), at)
    setImmediate(() => this.run())
  }

  /** Does what is due. What takes longer goes on by itself, between the requests. */
  run(longest = turn) {
    if (!this.isGoingOn) this.goOn(longest)
  }

  private goOn(longest = turn) {
    const end = performance.now() + longest
    const kinds = JSON.stringify([...this.handlers.keys()])
    do {
      const entry = this.next.get(this.now(), kinds) as Entry | undefined
      this.isGoingOn = !!entry
      if (!entry) return
      this.happen(entry)
    } while (performance.now() < end)
    // Behind the requests that have come meanwhile, and before those that come next.
    setImmediate(() => this.goOn())
  }

  private happen(entry: Entry) {
    const { kind, subject, at } = entry
    const done = () =>
      this.db.prepare('delete from agenda where kind = ? and subject = ? and at = ?').run(kind, subject, at)
    try {
      atomic(this.db, () => {
        // Before it happens: it may set its next time.
        done()
        this.handlers.get(kind)!(subject, at)
      })
    } catch (error) {
      // One broken entry must not hold up the others.
      console.error('agenda', entry, error)
      done()
    }
  }

  /** Waits until all that is due has happened. */
  async settle() {
    for (this.run(); this.isGoingOn;) await new Promise(setImmediate)
  }
}
