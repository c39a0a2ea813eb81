import type Database from 'libsql'
import { addColumn, atomic } from './database'

interface Entry {
  kind: string
  subject: string
  at: number
}

/** When an entry has its turn: nobody's few wait behind the thousands of others. */
export const turns = { first: 0, ofMany: 1, last: 2 }

export function openAgenda(db: Database.Database) {
  db.exec(`create table if not exists agenda (
    kind text not null, subject text not null, at integer not null, primary key (kind, subject)
  ) without rowid`)
  addColumn(db, 'agenda', 'turn integer not null default 0')
  db.exec(`drop index if exists agenda_by_time;
    create index if not exists agenda_by_turn on agenda (turn, at)`)
}

/** The kind of an entry that stands for many others. */
const further = 'further entries'
/** Up to so many count as a few. */
const few = 20
/** So many are written at once. */
const written = 2000

/** Milliseconds that it goes on before waiting requests are answered. */
const longestWork = 5

/**
 * What is to happen by itself: the next record of a series, a reminder, what takes too long for one request. It
 * happens with the first request or tick of the server after its time, in the order of the times, so nothing is
 * lost while the server rests. What is done for many comes behind the rest. Each entry is done wholly or stays.
 */
export class Agenda {
  private readonly handlers = new Map<string, (subject: string, at: number) => void>()
  private readonly next
  private isGoingOn = false

  constructor(
    private readonly db: Database.Database,
    private readonly now: () => number,
  ) {
    openAgenda(db)
    this.on(further, (text, at) => {
      const [kind, subjects] = JSON.parse(text) as [string, string[]]
      this.forEach(kind, subjects, at)
    })
    this.next = db.prepare(`select * from agenda
      where turn = ? and at <= ? and kind in (select value from json_each(?)) order by at limit 1`)
  }

  /** Says what happens when an entry of this kind is due. */
  on(kind: string, handle: (subject: string, at: number) => void) {
    this.handlers.set(kind, handle)
  }

  /** A subject has one time for each kind. Without a time the entry is taken away. */
  set(kind: string, subject: string, at?: number) {
    if (at === undefined)
      this.db.prepare('delete from agenda where kind = ? and subject = ?').run(kind, subject)
    else this.put([subject], kind, at, turns.first)
  }

  private put(subjects: string[], kind: string, at: number, turn: number) {
    this.db
      .prepare('insert or replace into agenda select ?, value, ?, ? from json_each(?)')
      .run(kind, at, turn, JSON.stringify(subjects))
  }

  /** Happens once all is done for which `forEach` was asked before. */
  afterwards(kind: string, subject: string) {
    this.put([subject], kind, this.now(), turns.last)
  }

  /** Has the same done now for each of many, thousands too: it happens between the requests. */
  forEach(kind: string, subjects: string[], at = this.now()) {
    this.put(subjects.slice(0, written), kind, at, subjects.length > few ? turns.ofMany : turns.first)
    // Tens of thousands take too long to write: what is left is one entry.
    if (subjects.length > written)
      this.put([JSON.stringify([kind, subjects.slice(written)])], further, at, turns.ofMany)
    setImmediate(() => this.run())
  }

  /** Does what is due. What takes longer goes on by itself, between the requests. */
  run(longest = longestWork) {
    if (!this.isGoingOn) this.goOn(longest)
  }

  private goOn(longest = longestWork) {
    const end = performance.now() + longest
    const kinds = JSON.stringify([...this.handlers.keys()])
    do {
      let entry: Entry | undefined
      for (const turn of Object.values(turns))
        entry ??= this.next.get(turn, this.now(), kinds) as Entry | undefined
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
