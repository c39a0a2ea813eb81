import type Database from 'libsql'

/** What everything that keeps something stands on. */
export interface Base {
  db: Database.Database
  /** The one clock of everything that happens by time. */
  now: () => number
}
