import type Database from 'libsql'
import { breathe } from '../src/app/timing'
import { atomic } from './database'

interface Entry {
  kind: string
  subject: string
  at: number
}

/** Milliseconds that work on many records goes on before waiting requests are answered. */
const turn = 5

/**
 * What is to happen by itself: the next record of a series, a reminder. It happens with the first request
 * or tick of the server after its time, in the order of the times, so nothing is lost while the server rests.
 */
export class Agenda {
  private readonly handlers = new Map<string, (subject: string, at: number) => void>()
  private readonly next
  private last = Promise.resolve()

  constructor(
    private readonly db: Database.Database,
    private readonly now: () => number,
  ) {
    db.exec(`create table if not exists agenda (
      kind text not null, subject text not null, at integer not null, primary key (kind, subject)
    ) without rowid;
    create index if not exists agenda_by_time on agenda (at);`)
    this.next = db.prepare('select * from agenda where at <= ? order by at limit 1')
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

  run() {
    for (;;) {
      const entry = this.next.get(this.now()) as Entry | undefined
      if (!entry) return
      const { kind, subject, at } = entry
      const done = () =>
        this.db.prepare('delete from agenda where kind = ? and subject = ? and at = ?').run(kind, subject, at)
      try {
        atomic(this.db, () => {
          this.handlers.get(kind)?.(subject, at)
          done()
        })
      } catch (error) {
        // One broken entry must not hold up the others.
        console.error('agenda', entry, error)
        done()
      }
    }
  }

  /** Does something for each of many in the time between requests: to tell 5,000 people takes seconds. */
  forEach<Item>(list: () => Item[], work: (item: Item) => void) {
    const all = async () => {
      for (const item of list()) {
        await breathe(turn)
        try {
          atomic(this.db, () => work(item))
        } catch (error) {
          console.error('agenda', item, error)
        }
      }
    }
    this.last = this.last.then(all).catch(console.error)
  }
}
