import type Database from 'libsql'

/** The database and the clock that all parts of the server share. */
export interface Base {
  db: Database.Database
  /** Milliseconds since the epoch. Tests move it. */
  now: () => number
}
